/*
 * Checks how scripts see space objects: transformations, flags, error texts, wrapper lifetime,
 * movement callbacks and access after destruction. Python snippets build the objects in the
 * fixture's scene, and rows of expressions are then compared with their exact text. Rows run in
 * order and share state, so a row often depends on the assignments before it. Several tests also
 * act on the native object or scene directly, to separate the life of a wrapper from that of its
 * object.
 */
#include "engine/world/objects/CameraMgr.h"
#include "tests/engine/world/script/ScriptFixture.h"

using namespace kivo;
using namespace kivo::tests;

using ScriptObjects = WorldScriptTest;

TEST_F(ScriptObjects, HavePositionRotationAndScale) {
    Run("from math import pi\n"
        "parent, child = model('parent', scene), model('child')\n"
        "child.set_parent(parent)\n"
        "parent.set_placement(vector(10, 0, 0), vector(1, 0, 0), vector(0, 1, 0))\n"
        "parent.scale = vector(2, 2, 2)\n"
        "child.position = vector(0, 0, 1)");
    // The parent sits at x = 10, faces +x and has scale 2, so the child's local (0, 0, 1) ends up
    // at 10 + 2 * 1 = 12. Conversely, world x = 16 gives local z = (16 - 10) / 2 = 3. Sliding
    // follows the child's own axes: after a quarter turn, one unit forward adds 1 to local x.
    // Turning the parent by pi around the origin moves it to x = -10, and a world scale of 1 below
    // scale 2 becomes a local 0.5.
    Expect({
        {"xyz(child.world_position), xyz(child.world_scale)", "((12.0, 0.0, 0.0), (2.0, 2.0, 2.0))"},
        {"xyz(child.world_transformation.translation)", "(12.0, 0.0, 0.0)"},
        {"xyz(child.transformation.translation)", "(0.0, 0.0, 1.0)"},
        {"xyz(child.world_rotation_matrix.forward), xyz(child.rotation_matrix.forward)",
         "((1.0, 0.0, 0.0), (0.0, 0.0, 1.0))"},
        {"child.rotation_matrix.get(3, 3), child.transformation.get(3, 3)", "(0.0, 1.0)"},
        {"child.world_position = vector(16, 0, 0)", ""},
        {"xyz(child.position)", "(0.0, 0.0, 3.0)"},
        {"child.rotate_y(pi / 2), child.slide(vector(0, 0, 1)), xyz(child.position)", "(None, None, (1.0, 0.0, 3.0))"},
        {"child.rotate_axis(vector(0, 5, 0), -pi / 2), xyz(child.rotation_matrix.forward)", "(None, (0.0, 0.0, 1.0))"},
        {"parent.rotate_axis_in_world(vector(0, 0, 0), vector(0, 1, 0), pi), xyz(parent.position)",
         "(None, (-10.0, 0.0, 0.0))"},
        {"child.world_rotation_matrix = matrix(); child.world_scale = vector(1, 1, 1)", ""},
        {"xyz(child.world_transformation.forward), xyz(child.scale)", "((0.0, 0.0, 1.0), (0.5, 0.5, 0.5))"},
        {"child.transformation = matrix()", ""},
        {"xyz(child.world_matrix.translation)", "(-10.0, 0.0, 0.0)"},
        {"child.world_matrix = matrix()", ""},
        {"xyz(child.world_position)", "(0.0, 0.0, 0.0)"},
    });
    // The world_matrix attribute still works, but reading and writing it each log their own hint.
    EXPECT_TRUE(log.Has("please get object.world_transformation instead of object.matrix"));
    EXPECT_TRUE(log.Has("please set object.world_transformation instead of object.matrix"));
}

TEST_F(ScriptObjects, HaveFlagsNamesAndAttributes) {
    Run("m, free = model('m', scene), model()");
    // Flags keep their low 32 bits and are read back signed: 0xffffffff becomes -1, and 2 ** 32 +
    // 5 becomes 5. Attributes are listed with 'a' before 'b' although 'b' was set first, and a
    // removed one reads as None. The model without a scene can still be renamed.
    Expect({
        {"m.inherit_flag == world.INHERIT_ALL_FLAG == -257, m.get_attr_list(), m.filename", "(True, (), '')"},
        {"m.scene_flag = 0xffffffff; m.user_flag = 2 ** 32 + 5; m.billboard_type = world.BILLBOARD_TYPE_UP", ""},
        {"m.scene_flag, m.user_flag, m.billboard_type", "(-1, 5, 2L)"},
        {"m.set_attr('b', '2'); m.set_attr('a', '1'); m.set_attr('c', '3'); m.remove_attr('c')", ""},
        {"m.get_attr_list(), m.get_attr('a'), m.get_attr('c')", "((('a', '1'), ('b', '2')), '1', None)"},
        {"free.name = 'new'", ""},
        {"free.name", "'new'"},
        {"m.render_level = -3; m.bias_offset = 2; m.visible = 1; m.affect_by_camera = True", ""},
        {"m.render_level, m.bias_offset, m.visible, m.affect_by_camera", "(-3, 2.0, True, True)"},
    });
}

TEST_F(ScriptObjects, RefuseInvalidValues) {
    Run("m, free, dead, v, zero = model('m', scene), model(), model(), vector(1, 0, 0), vector(0, 0, 0)\n"
        "dead.destroy()");
    // Covers three states: m is in a scene, free has never been in one, and dead is destroyed. The
    // exact texts are part of the check, so the getter and setter of position must keep their
    // different wording. The base types are reached through __mro__ because the world module
    // doesn't export space_object.
    Expect({
        {"m.set_placement(v, v, 1)", "TypeError: a math3d.vector is required!"},
        {"m.set_placement(v, v, zero)", "TypeError: forward or up must be a non-zero vector!"},
        {"m.rotate_axis(zero, 1)", "TypeError: axis must be a non-zero vector!"},
        {"m.rotate_axis_in_world(v, zero, 1)", "TypeError: axis must be a non-zero vector!"},
        {"m.move_to(1, 1)", "TypeError: Invalid dest which is not a math3d.vector!"},
        {"m.scale = 1", "TypeError: math3d.vector is needed!"},
        {"m.transformation = v", "TypeError: math3d.matrix is needed!"},
        {"m.inherit_flag = 1L", "TypeError: invalid value for inherit_flag"},
        {"m.scene_flag = 'a'", "TypeError: Invalid value for user_flag"},
        {"m.name = 1", "TypeError: Invalid value for space object name"},
        {"m.name = 'n'", "RuntimeError: SpaceObject can not be renamed after added to scene!"},
        {"m.set_parent(scene)", "TypeError: invalid parent which is not a space object"},
        {"m.set_parent(dead)", "TypeError: invalid parent which has been destroyed"},
        {"free.position", "RuntimeError: Object doesn't have space node!"},
        {"free.position = v", "RuntimeError: Object doesn't has space node!"},
        {"free.slide(v)", "RuntimeError: Object doesn't has space node!"},
        {"free.get_scene(), free.remove_from_parent()", "(None, True)"},
        {"free.set_parent(free)", "RuntimeError: set parent failed!"},
        {"dead.slide(v)", "RuntimeError: invalid space object which has been deleted!"},
        {"dead.destroy()", "RuntimeError: invalid space object which has been deleted!"},
        {"dead.remove_from_parent()", "RuntimeError: Invalid space object which has been destroy"},
        {"dead.name", "RuntimeError: Invalid space object!"},
        {"dead.visible", "RuntimeError: Invalid visible object!"},
        {"model.__mro__[1]()", "RuntimeError: You can not use world.visible_object directly!"},
        {"model.__mro__[2](a=1)", "RuntimeError: you can not use world.space_object directly!"},
        {"[t.__name__ for t in model.__mro__[1:3]], repr(m), hasattr(world, 'space_object')",
         "(['visibleobject', 'space_object'], 'world.visible_object', False)"},
    });
}

// A scene keeps the wrapper of its object alive, so a script subclass and its attributes survive
// even when no script variable refers to them. Outside a scene, the last script reference decides.
TEST_F(ScriptObjects, KeepTheirWrappersOnlyInAScene) {
    const world::CameraFactory &cameras = world::CameraFactory::Instance();
    Run("class Eye(world.camera): pass\n"
        "eye = Eye(True, scene)\n"
        "eye.colour, gone = 'blue', weakref.ref(eye)\n"
        "child = world.camera()\n"
        "child.set_parent(eye)\n"
        "del eye; gc.collect()");
    // The weak reference still answers after the collection, which proves that the parent is the
    // same wrapper and not a new one.
    Expect({{"scene.active_camera.colour, child.get_parent() is gone(), child.get_scene() is scene",
             "('blue', True, True)"}});
    Run("eye = gone(); scene.remove_object(eye)");
    // After the removal only the variable holds the camera, and its child is still attached, so
    // both cameras are alive.
    EXPECT_EQ(cameras.GetLiveCount(), 2);
    Run("del eye");
    EXPECT_EQ(cameras.GetLiveCount(), 0);
    // The child was deleted together with its parent, so its remaining wrapper only reports that
    // it is no longer valid.
    Expect({{"gone(), child.valid, scene.active_camera", "(None, False, None)"}});
}

TEST_F(ScriptObjects, GetANewWrapperIfTheFirstWasDeleted) {
    Run("m = model('m', scene); gone = weakref.ref(m)");
    world::ISpaceObject &object = ObjectOf("m");
    Run("del m");
    // Removing the object natively releases the wrapper that the scene kept, but the native object
    // must survive this, because it is added again below.
    scene->RemoveObject(&object);
    Expect({{"gone()", "None"}});
    scene->AddObject(&object);
    // The first lookup has to create a wrapper of the right type, and the next one has to return
    // that same wrapper.
    Expect({{"type(scene.get_model('m')) is model, scene.get_model('m') is scene.get_model('m')", "(True, True)"}});
}

TEST_F(ScriptObjects, ASecondInitReplacesTheObject) {
    Run("dead = world.scene(); dead.destroy()\n"
        "lamp = world.light(1, scene); first = lamp.name");
    // A failed second init must leave the first light untouched, so the scene is validated before
    // anything is replaced. A successful one removes the old light: the count stays 1 and the old
    // name is no longer found. A wrapper that was only allocated by __new__ has no object and is
    // not valid.
    Expect({
        {"lamp.__init__(2, dead)", "TypeError: invalid scene !"},
        {"lamp.name == first", "True"},
        {"lamp.__init__(2, scene), lamp.type, scene.get_light_count(), scene.get_light(first)", "(None, 2, 1, None)"},
        {"lamp.destroy(), lamp.__init__(3, None), lamp.type, scene.get_light_count()", "(True, None, 3, 0)"},
        {"world.light.__new__(world.light).valid", "False"},
    });
}

TEST_F(ScriptObjects, DestructorsMayDestroyAnything) {
    // Destroying the parent runs three __del__ methods, each of which finds its own object already
    // invalid. The first also destroys the other model and the scene while the parent's
    // destruction is still under way. In the second half, the weak reference's callback runs
    // during the deletion of root and must still find a valid parent for leaf, which gives the
    // final True. Only afterwards does leaf become invalid.
    Run(R"(
seen = []
class Vandal(world.camera):
    def __del__(self):
        seen.append(self.valid)
        for victim in parent, other:
            if victim.valid: victim.destroy()
        if len(seen) == 1: scene.destroy()
parent, other = model('parent', scene), model('other', scene)
for count in range(3): Vandal().set_parent(parent)
parent.destroy()

root, leaf = world.camera(), world.camera()
leaf.set_parent(root)
watch = weakref.ref(root, lambda ref: seen.append(leaf.get_parent().valid))
del root
)");
    Expect({{"seen, other.valid, leaf.valid", "([False, False, False, True], False, False)"}});
}

TEST_F(ScriptObjects, MoveToATargetAndReportTheArrival) {
    Run("heard = []\n"
        "m = model('m', scene)\n"
        "m.move_to(vector(10, 0, 0), 1, lambda *arguments: heard.append(arguments), 'data', vector(2, 0, 0))");
    // Starting at x = 2 with speed 1, a step of 3 reaches x = 5. The later step of 30 would
    // overshoot, but the model stops at 10.
    scene->StepMovingNodes(3);
    game.events.Process();
    Expect({{"xyz(m.position), m.is_auto_moving, heard", "((5.0, 0.0, 0.0), True, [])"}});
    scene->StepMovingNodes(30);
    game.events.Process();
    Expect({{"xyz(m.position), m.is_auto_moving, heard == [(m, 'data')]", "((10.0, 0.0, 0.0), False, True)"}});

    // A start that is not a vector is ignored. Stopping also cancels the callback for the arrival.
    Run("m.move_to(m.position, 1, lambda *arguments: heard.append(arguments), None, 'here')");
    // The target equals the current position, so the arrival is reported without any step.
    game.events.Process();
    Run("m.move_to(m.position, 1, lambda *arguments: heard.append(arguments)); m.stop_move_to()");
    game.events.Process();
    Expect({{"heard[1:] == [(m, None)]", "True"}});
}

TEST_F(ScriptObjects, ArrivalCallbacksMayRaiseOrDestroyEverything) {
    // All four models arrive at once, so a single Process handles them in turn. The first two only
    // report errors. The third destroys the scene and with it the fourth model, whose callback
    // must then be skipped: reading its position would add a RuntimeError to the list. The user
    // data has to be released in each case, even for the skipped callback.
    Run(R"(
class Data(object): pass
data = Data()
gone = weakref.ref(data)
model('a', scene).move_to(vector(0, 0, 0), 1, lambda m, data: 1 / 0, data)
model('b', scene).move_to(vector(0, 0, 0), 1, 'not callable', data)
model('c', scene).move_to(vector(0, 0, 0), 1, lambda m, data: m.get_scene().destroy(), data)
model('d', scene).move_to(vector(0, 0, 0), 1, lambda m, data: m.position, data)
del data
)");
    game.events.Process();
    EXPECT_EQ(world.GetSceneCount(), 0);
    Expect({{"errors, gone()", "(['ZeroDivisionError', 'TypeError'], None)"}});
}

TEST_F(ScriptObjects, CanBeUpdatedManually) {
    Run("m = model('m', scene)");
    auto &model = static_cast<FakeModel &>(ObjectOf("m"));
    model.Record(journal, {"update"});
    // Setting up the model may already have counted moves, so counting restarts here.
    model.moves = 0;
    Run("m.force_update(False); m.notify_moved()");
    EXPECT_EQ(journal.Take(), "m.update");
    EXPECT_EQ(model.moves, 1);
}

// The test finds the members by itself, so it also covers those that are added later.
TEST_F(ScriptObjects, MembersOfDestroyedObjectsRaiseExceptions) {
    // The first pass calls, reads and writes each member of a destroyed object, and a success is
    // recorded. The second pass tries 0 to 6 copies of each value, also behind a vector, plus a
    // tuple of six Evil objects. Evil destroys the scene while an argument is being converted, so
    // a member must check its object again after conversion. Each combination needs a new scene
    // and object, because an earlier attempt may have destroyed them. Members are looked up on the
    // type, so that the lookup doesn't trigger a getter.
    Run(R"(
def members(thing):
    return [name for name in dir(thing) if name[0] != '_' and name != 'valid']

def attempts(thing, name, values):
    member = getattr(type(thing), name)
    if callable(member):
        yield lambda: member(thing, *values)
    elif len(values) == 0:
        yield lambda: getattr(thing, name)
    elif len(values) == 1:
        yield lambda: setattr(thing, name, values[0])

makers = lambda s: s, lambda s: s.create_camera(True), lambda s: s.create_light(2), lambda s: model('m', s)
nan = float('nan')
working = []
for make in makers:
    own = world.scene()
    thing = make(own)
    own.destroy()
    for name in members(thing):
        for attempt in list(attempts(thing, name, ())) + list(attempts(thing, name, (1,))):
            try:
                attempt()
                working.append(name)
            except RuntimeError:
                pass
            except AttributeError, error:
                assert 'is not readable' in str(error) or 'is not writable' in str(error)
            except TypeError, error:
                assert 'takes no arguments' in str(error), (name, error)

    for name in members(thing):
        for count in range(7):
            for index in range(11):
                own = world.scene()
                thing = make(own)
                evil = Evil(lambda: repr(own) and own.destroy())
                value = (None, -1, 2 ** 70, nan, 'text', vector(nan, 0, 1e38), matrix(), thing, evil, (evil,) * 3,
                         (evil,) * 4)[index]
                for values in (value,) * count, (vector(1, 2, 3),) + (value,) * count, (0, (evil,) * 6):
                    for attempt in list(attempts(thing, name, values)) + [lambda: delattr(thing, name)]:
                        try:
                            attempt()
                        except (TypeError, ValueError, RuntimeError, OverflowError, AttributeError):
                            pass
                        except SystemError, error:
                            assert str(error) == 'scene source is empty', (name, error)
)");
    // Covers the first pass only. The second fails through Run if an exception outside its list
    // escapes.
    Expect({{"working", "[]"}});
}
