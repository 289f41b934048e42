/*
 * Runs Python snippets against the collision module and compares the printed results, exception
 * texts, warnings and live object counts with what scripts should see. The fixture publishes the
 * scene to the interpreter as a global, and a prelude adds short names that the rows share. Rows
 * run in order in one namespace, so a later row depends on the variables and scene contents left
 * by earlier ones. C++ code between the rows changes the same scene through physics, which shows
 * how the two sides share ownership.
 */
#include "tests/support/Script.h"
#include "engine/collision/objects/ColObject.h"
#include "engine/collision/script/ScriptModule.h"
#include "engine/script/Module.h"
#include "engine/scriptmodules/MathValues.h"
#include "engine/scriptmodules/ResourceValues.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/WorldModule.h"
#include "tests/engine/collision/world/PhysicsStage.h"
#include "tests/support/CollisionFile.h"

namespace kivo::tests {
namespace {

using testing::HasSubstr;

// The initializer runs before main, so the callback is handed over before a test starts. It
// registers math3d and the resource types ahead of the world and collision modules that work with
// their values.
const bool kUsesScripts = UseInterpreter([] {
    python::CreateMath3dModule();
    python::AddResourceTypes(python::CreateModule({.name = "game3d"}));
    world::CreateWorldModule();
    world::SetPyCollision(&collision::GetPyCollision());
    collision::CreateScriptModule();
});

// The last line reads scene, so that global must be set before the prelude runs. In xyz, adding 0
// turns -0.0 into 0.0, which would otherwise print differently. Since up is nine units high, a ray
// from up to zero goes straight down onto the origin.
constexpr char kPrelude[] = R"(
import collision, world, _weakref as weakref
from collision import *
from math3d import matrix, vector
one, zero, up, nan = vector(1, 1, 1), vector(0, 0, 0), vector(0, 9, 0), vector(float("nan"), 0, 0)
def xyz(v):
    return tuple(round(c, 2) + 0 for c in (v.x, v.y, v.z))
col = scene.scene_col
)";

#define DEAD_OBJECT "RuntimeError: Invalid collision object which has been destroyed!"
#define DEAD_SCENE "RuntimeError: Invalid collision scene which has been destroyed!"
// Expected for nan and for numbers beyond the range of a float, such as 1e99.
#define UNSOUND "ValueError: collision cannot simulate these values"

class Scripts : public PhysicsStage {
protected:
    Scripts() {
        common::g_interfaces.world = &world;
        PyDict_SetItemString(Globals(), "scene", world::PyScene::Wrap(*scene).Get());
        EXPECT_EQ(Execute(kPrelude), "");
    }
    // The order matters. Globals are deleted first, from a list made beforehand so that the
    // dictionary can change during the loop. The collection then frees reference cycles, which
    // every Python class has. The scene pointer is cleared before the base destructor runs, and
    // the world interface stays set until the Python objects are gone.
    ~Scripts() override {
        Execute("for _name in [n for n in dir() if n[0] != '_']: del globals()[_name]");
        world.SetActiveScene(nullptr); // the Python wrapper owns the scene
        PyGC_Collect();
        scene = nullptr;
        common::g_interfaces.world = nullptr;
    }

    // If the result is "" or an exception's text, the row can be a statement.
    static void Expect(std::initializer_list<ScriptCase> rows) {
        // A statement fails to compile as an expression, so nothing has run when it is passed to
        // Execute. A row that raises another error is not run a second time. Failed rows do not
        // stop the later ones.
        for (const auto &[code, expected] : rows) {
            const std::string result = Evaluate(code);
            EXPECT_EQ(result.starts_with("SyntaxError") ? Execute(code) : result, expected) << code;
        }
    }
};
INSTANTIATE_TEST_SUITE_P(Thread, Scripts, testing::Values(false));

TEST_P(Scripts, CreateObjectsAndSetThem) {
    ModelFile crate = ModelFile::Of(Shape::Square());
    Save("bare", crate);
    // The bare model is already saved, so only the crate file gets this collision part.
    crate.mesh.parts = {{.shape = Shape::Box({1, 1, 1})}};
    Save("crate", crate);
    // The group and mask stay 0 although other defaults were set during creation. A mask keeps 16
    // bits: 70000 - 65536 = 4464. The flag is 1 while the mass is 0 and becomes 0 with a mass of
    // 4. Adding an object twice returns False. A mesh takes the model's scale but not its
    // position: the crate is 1 high above its centre, so the ray hits at 5 even though the model
    // stands at 9.
    Expect({
        {"set_default_group_and_filter(3, 4); o = col_object(CYLINDER, vector(1, 2, 0)); "
         "set_default_group_and_filter(0, 0)",
         ""},
        {"o, o.mask, o.group, o.mass, o.flag", "(col_object, 0, 0, 0.0, 1)"},
        {"col.add_object(o), col.add_object(o), xyz(col.hit_by_ray(up, zero)[1])", "(True, False, (0.0, 2.0, 0.0))"},
        {"o.mask, o.mass, o.position = 70000, 4, vector(1, 2, 3)", ""},
        {"o.mask, o.mass, o.flag, xyz(o.position), xyz(o.rotation_matrix.translation)",
         "(4464, 4.0, 0, (1.0, 2.0, 3.0), (0.0, 0.0, 0.0))"},
        {"o.linear_velocity, o.angular_velocity = up, one", ""},
        {"xyz(o.linear_velocity) == xyz(up), xyz(o.angular_velocity)", "(True, (1.0, 1.0, 1.0))"},
        {"o.linear_velocity = 1", "TypeError: math3d.vector required!"},
        {"o.angular_velocity = nan", UNSOUND},
        {"o.mass = -1", "TypeError: invalid mass value!"},
        {"o.mass = 1e99", UNSOUND},
        {"o.position = nan", UNSOUND},
        {"o.position = 1", "TypeError: math3d.vector required!"},
        {"o.bone_matrix = one", "TypeError: math3d.matrix required!"},
        {"o.__init__(BOX, one)", "RuntimeError: __init__ has run before"},
        {"col_object.__new__(col_object).position", DEAD_OBJECT},
        {"col_object(5, one)", "TypeError: Invalid object type is used!"},
        {"col_object(MESH, one)",
         "TypeError: If you want to create collision mesh, use world.model for second parameter!"},
        {"col_object(BOX, nan)", UNSOUND},
        {"col_object(SPHERE, -one)",
         "RuntimeError: Unable to create collision object from render.model, please check model collision data!"},

        {"m = world.model('crate.gim', scene); m.position, m.scale = up, vector(1, 5, 1)", ""},
        {"col_object(BOX, m)", "TypeError: math3d.vector or render.model is needed for second parameter!"},
        {"mesh = col_object(MESH, m, 1, 2)", ""},
        {"col.remove_object(o), col.add_object(mesh), xyz(col.hit_by_ray(up, zero)[1]), mesh.group",
         "(True, True, (0.0, 5.0, 0.0), 2)"},
        {"m.destroy(); col_object(MESH, m)", "TypeError: Invalid model is used!"},
        {"col_object(MESH, world.model('bare.gim', None))",
         "RuntimeError: Unable to create collision object from render.model, please check model collision data!"},
    });
    // The missing collision data is reported twice, as the exception in the last row and as a
    // warning that names the model.
    EXPECT_THAT(TakeWarnings(), HasSubstr("model doesn't has collider buffer bare.gim"));
}

TEST_P(Scripts, QueryAScene) {
    // The stream is a temporary, so the file is flushed and closed at the end of this statement,
    // before a script loads it.
    std::ofstream(rig.folder.Path() / "level.col")
        << CollisionFile{{{Shape::Box({1, 1, 1}).Colored(0x80000006)}}}.Bytes();
    // A hit is a tuple of result, point, normal, fraction, colour and object. The ray starts at 9
    // and hits at 1, so the fraction is 8 / 9 = 0.89. The colour 0x80000006 is 2147483654, which
    // comes back as a Python long. When nothing is found, static_test returns None but
    // sweep_intersect returns an empty list. The body count is 1 because the ball is only used for
    // queries and never added.
    Expect({
        {"col, col is scene.scene_col, col.update(), col.load('none.col'), col.load('level.col', 'no vector')",
         "(scene_col, True, True, False, True)"},
        {"ball = col_object(SPHERE, one); hit = col.hit_by_ray(up, zero); level = hit[5]", ""},
        {"hit[0], xyz(hit[2]), round(hit[3], 2), hit[4]", "(True, (0.0, 1.0, 0.0), 0.89, 2147483654L)"},
        {"col.hit_by_ray(up, up * 2), col.hit_by_ray(up, zero, 2)[0]",
         "((False, None, None, None, None, None), False)"},
        {"col.sweep_test(ball, up, zero, 0, 0, 2)[0], col.sweep_test(ball, up, zero)[5] is level", "(False, True)"},
        {"set(col.sweep_intersect(ball, up, zero)) == set([level]), col.sweep_intersect(ball, up, up * 2)",
         "(True, [])"},
        {"col.static_test(ball) == [level], col.static_test(ball, 1, 1, EQUAL_FILTER)", "(True, None)"},
        {"col.sweep_test(level, up, zero), col.sweep_intersect(level, up, zero)", "(None, [])"},
        {"col.hit_by_ray(up, zero, 0, 0, 0, 4)", "ValueError: unknown filter type 4"},
        {"col.hit_by_ray(up, nan)", UNSOUND},
        {"col.hit_by_ray(up, 1)", "TypeError: Check hit_by_ray input parameters, please!"},
        {"col.sweep_test(up, up, up)", "TypeError: Check sweep_test input parameters, please!"},
        {"col.static_test(None)", "TypeError: Type of first parameter must be collision.col_object"},
        {"col.explode(1, 2, 3)", "TypeError: Invalid parameter!"},
        {"scene.explode(nan, 2, 3)", UNSOUND},
        {"col.drawing = 1", "TypeError: a bool is required!"},
        {"col.gravity = 1", "TypeError: scene_col.gravity is a math3d.vector!"},
        {"col.drawing, col.drawing_radius = True, 7", ""},
        {"col.drawing_radius, xyz(col.gravity), col.get_rigid_body_count(), col.apply_force(1)",
         "(7.0, (0.0, -10.0, 0.0), 1, None)"},
    });
    // The call still returns None without an exception, so the log is the only sign of the
    // deprecation.
    EXPECT_TRUE(rig.log.Has("scene_col.apply_force() is deprecated"));
    TakeWarnings();
}

TEST_P(Scripts, OwnOnlyObjectsThatTheyCreate) {
    AddGround(0);
    const auto live = collision::ColObject::GetLiveCount;
    // After del o, only the scene keeps the crate alive. Its note is still there, so the scene
    // holds the Python object itself and not just the C++ part. Another scene cannot remove it.
    Expect({{"col.hit_by_ray(up, -up)[5].mask", "0"},
            {"class Crate(col_object): pass", ""},
            {"o = Crate(BOX, one); o.note = 'kept'; col.add_object(o); watch = weakref.ref(o); del o", ""},
            {"col.hit_by_ray(up, -up)[5].note, scene_col().remove_object(watch())", "('kept', False)"}});
    // The ground and the crate.
    EXPECT_EQ(live(), 2);
    // Removing the crate drops its last reference, so the weak reference is empty at once. The
    // ground was created in C++, and its Python wrapper does not keep it alive: after removal the
    // wrapper only raises errors.
    Expect({{"col.remove_object(watch()), watch()", "(True, None)"},
            {"ground = col.hit_by_ray(up, -up)[5]; col.remove_object(ground); ground.position", DEAD_OBJECT},
            {"col.static_test(ground)", DEAD_OBJECT},
            {"own = scene_col(); own.add_object(Crate(BOX, one)); own.__init__()",
             "RuntimeError: __init__ has run before"},
            {"scene_col.__new__(scene_col).gravity", DEAD_SCENE}});
    // Only the crate in own is left.
    EXPECT_EQ(live(), 1);
    // When an object is deleted, its `__del__` can destroy the scene. Another `__del__` can then access the scene.
    Expect({{"del own", ""},
            {"class Last(col_object):\n def __del__(self): scene.destroy()", ""},
            {"class Next(col_object):\n def __del__(self): seen.append(hasattr(col, 'gravity'))", ""},
            {"seen = []; col.add_object(Next(BOX, one)); col.add_object(Last(SPHERE, one * 2))", ""}});
    // Index 1 is Last, because Next was added first and the scene was empty before. Its __del__
    // destroys the scene, which deletes Next. By then col is dead, and hasattr turns the
    // RuntimeError into False. After this line the rows reach the scene through Python only.
    physics->RemoveColObject(physics->GetColObject(1));
    Expect({{"seen", "[False]"}, {"col.get_rigid_body_count()", DEAD_SCENE}});
    EXPECT_EQ(live(), 0);
}

TEST_P(Scripts, HaveGbkDocumentation) {
    // The documentation is a byte string, and the slices cut out two characters of two bytes each.
    // The raw literal keeps the backslashes, because the result is compared as Python prints it.
    Expect({{"scene_col.__doc__[20:24], vehicle.__doc__[26:30]", R"(('\xb5\xa5\xb8\xf6', '\xd4\xd8\xbe\xdf'))"}});
}

TEST_P(Scripts, UseRagdollsAndVehicles) {
    file.physics.AddBody("root", "Sphere", {1, 0, 0});
    anims.Save(rig.folder.Path() / "hero");
    Save("hero", file);
    ModelFile car = ModelFile::Of(Shape::Square());
    // Saved before the chassis is added, so plain has no physics, while car does.
    Save("plain", car);
    car.physics.AddChassis("Box", {1, 1, 1});
    Save("car", car);
    // An explosion of 1000 leaves the hero's physics off, and the impulse of 1001 along z turns it
    // on. The following active_collision row needs that state to cause its warning. A vehicle made
    // from None or from the hero, who has no chassis, can be constructed, but its methods raise an
    // error.
    Expect({
        {"hero, car, plain = [world.model(name + '.gim', scene) for name in ('hero', 'car', 'plain')]; car.position = "
         "up * 9",
         ""},
        {"[m.has_physics for m in (hero, car, plain)]", "[True, True, False]"},
        {"[(m.get_center_of_mass(), m.rewind(1), m.phy_scale_linear_speed(one)) for m in (car, plain)]",
         "[(True, True, None), (True, True, None)]"},
        {"hero.physics_enable = 1", "TypeError: model.enable_physcis = True/False !"},
        {"hero.apply_impulse(3)", "TypeError: need math3d.vector3"},
        {"hero.explode(3, 2, 1)", "TypeError: invalid parameter for explode center!"},
        {"hero.apply_linear_velocity(nan)", UNSOUND},
        {"hero.bind_col_obj(3, '')", "TypeError: a collision object is required!"},
        {"hero.unbind_col_obj(col_object.__new__(col_object))", "RuntimeError: Invalid collision object!"},
        {"plain.bind_col_obj(col_object(BOX, one), ''), col.get_rigid_body_count()", "(True, 1)"},
        {"plain.position = up * 3; hero.flag = world.ENABLE_PHYSICS", ""},
        {"scene.explode(-one, 5, 1000), hero.physics_enable", "(None, False)"},
        {"scene.apply_impulse(zero, one, vector(0, 0, 1001)), hero.physics_enable", "(None, True)"},
        {"hero.active_collision = True", ""},

        {"vehicle(None).reset_suspension()", "RuntimeError: vehicle has been destroy! "},
        {"vehicle(hero).set_brake(1, 0)", "RuntimeError: vehicle has been destroy! "},
        {"vehicle(3)", "TypeError: a world.space_object or None is required!"},
        {"car.physics_enable = True; v = vehicle(car); v.set_coordinate(up)", ""},
        {"v, v.create_wheel(None, one, 1, 1, True), v.create_wheel(plain, 0, 1, 1, True)", "(vehicle, False, True)"},
        {"v.create_wheel(3, one, 1, 1, True)", "TypeError: a world.space_object or None is required!"},
        {"v.apply_engine_force(1e99, 0)", UNSOUND},
    });
    EXPECT_THAT(TakeWarnings(), HasSubstr("Can't not active collision which has physics enable! hero.gim"));
    Run(1);
    // The hero has moved along the impulse. The plain model was placed at 27, but as a wheel it
    // follows the car, which started at 81 and has begun to fall.
    Expect({{"hero.get_center_of_mass().z > 1, round(plain.position.y)", "(True, 80.0)"},
            {"car.destroy(); v.set_steering(1, 0)", "RuntimeError: vehicle has been destroy! "}});
}

} // namespace
} // namespace kivo::tests
