#include "engine/physics2d/IColSys2D.h"
#include "engine/physics2d/script/ScriptModule.h"
#include "engine/script/Errors.h"
#include "engine/scriptmodules/MathValues.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/Script.h"
#include "tests/support/heap/HeapCalls.h"

using namespace kivo;
using namespace kivo::tests;

static const bool usesScripts =
    UseInterpreter(python::CreateMath3dModule) && UseInterpreter(physics2d::CreateScriptModule);

constexpr char kPrelude[] = R"(
import gc, math3d, physics2d
from math3d import vector2 as V
from physics2d import SPHERE, POLYGON, STATIC_BODY

def put(shape, x=0, y=0, density=0, where=None, **settings):
    thing = physics2d.object(POLYGON if isinstance(shape, (V, tuple)) else SPHERE, shape, density)
    thing.position = V(x, y)
    for name, value in settings.items(): setattr(thing, name, value)
    assert (where or s).add_object(thing)
    return thing

def run(steps=120):
    for i in range(steps): s.update(1.0 / 60)

def r(*values):
    return ' '.join(r(v.x, v.y) if isinstance(v, V) else '%g' % (round(v, 1) + 0) for v in values).replace('-0 ', '0 ')

def fails(call, *arguments):
    try: call(*arguments)
    except Exception as error: return type(error).__name__

s = physics2d.scene(V(0, -10))
floor = put(V(50, 1), y=-1, body_type=STATIC_BODY, restitution=0)
heard = []
)";

class Physics2d : public testing::Test {
protected:
    void SetUp() override { ASSERT_EQ(Execute(kPrelude), ""); }
    void TearDown() override {
        PyDict_Clear(Globals());
        PyDict_SetItemString(Globals(), "__builtins__", PyEval_GetBuiltins());
        PyGC_Collect();
    }
    CapturedLog log_;
};

TEST_F(Physics2d, ObjectsKeepTheirSettingsOutsideAScene) {
    ASSERT_EQ(Execute("o = physics2d.object(POLYGON, V(2, 1))\no.category = 0x10003\no.linear_velocity = V(1, 1)\n"
                      "o.create_fixture(SPHERE, 0.5)\ndef set(name, value): setattr(o, name, value)"),
              "");
    ExpectResults({
        {"o, o.mass, o.get_fixture_length(), o.active, o.sleeping, o.restitution, o.friction, o.category, "
         "o.collide_mask, o.body_type, o.allow_sleeping, r(o.linear_velocity), type(o.id)",
         "(physics2d.object, 0.0, 0, False, False, 0.5, 0.0, 3, 65535, 2, True, '0 0', <type 'long'>)"},
        {"set('sensor', 1)", "TypeError: bool is needed!"},
        {"set('density', 'x')", "TypeError: a float or int is required!"},
        {"set('angular_velocity', 'x')", "TypeError: float is required!"},
        {"set('category', 1L)", "TypeError: long is needed!"},
        {"set('body_type', 3)", "TypeError: invalid body type!"},
        {"set('position', (1, 2))", "TypeError: math3d.vector2 is needed!"},
        {"set('body_type', 'x')", "TypeError: invalid body type!"},
        {"o.apply_force(V(1, 0), None)", "TypeError: math3d.vector2 is needed!"},
        {"physics2d.object(1, 1.0)", "TypeError: Inivalid colobject2d type!"},
        {"physics2d.object(POLYGON, [])", "TypeError: Single math3d.vector2 or tuple of math3d.vector2 is needed!"},
        {"physics2d.object(POLYGON, (.5, .5), 1.0)",
         "TypeError: Single math3d.vector2 or tuple of math3d.vector2 is needed!"},
        {"physics2d.object(POLYGON, (V(0, 0),))",
         "ValueError: You need at least 2 points to build a line, 3 points to build a triangle!"},
        {"physics2d.joint()", "RuntimeError: Use physics2d.scene.create_xxx_joint() instead!"},
        {"fails(physics2d.object, POLYGON, (V(0, 0),) * 9), fails(delattr, o, 'friction'), fails(o.__init__, SPHERE, "
         "1), "
         "fails(s.__init__), fails(physics2d.scene.__new__(physics2d.scene).draw), "
         "fails(getattr, physics2d.object.__new__(physics2d.object), 'id')",
         "('ValueError', 'ValueError', 'RuntimeError', 'RuntimeError', 'RuntimeError', 'RuntimeError')"},
    });
    EXPECT_TRUE(log_.Has("Too many points for polygon, max 8, you gave 9"));
    EXPECT_TRUE(log_.Has("linear_velocity has no effect: the object is not in a scene"));
    // The id that was released last is used first.
    EXPECT_EQ(Execute("a, b = [physics2d.object(SPHERE, 1) for i in 1, 2]\nids = b.id, a.id\ndel a, b\n"
                      "a, b = [physics2d.object(SPHERE, 1) for i in 1, 2]\nassert (a.id, b.id) == ids"),
              "");
}

TEST_F(Physics2d, RaisesValueErrorForInvalidNumbers) {
    ASSERT_EQ(Execute("o, p, nan = put(1, y=5), put(1, y=9), float('nan')"), "");
    for (std::string call :
         {"physics2d.object(SPHERE, 0)", "physics2d.object(SPHERE, 1, -1)", "put(V(1, 0))", "put(V(-1, -1))",
          "put((V(0, 0), V(1, 1), V(2, 2)))", "put((V(1, 1), V(1, 1)))", "put(1, x=nan)", "put(1, friction=-1)",
          "o.apply_force(V(1e30, 0))", "o.create_fixture(POLYGON, V(1e-3, 1e-3), 1, 9e4, 9e4)", "s.update(nan)",
          "physics2d.scene(V(nan, 0))", "s.hit_by_ray(V(0, 0), V(1e30, 0), 1)", "s.create_distance_joint(o, o)",
          "s.create_prismatic_joint(o, p, 0, None, None, V(0, 0))",
          "s.create_prismatic_joint(o, p, 0, None, None, None, 0, 0, 2, 1)"})
        EXPECT_THAT(Evaluate(call), testing::StartsWith("ValueError")) << call;
    // A tiny shape so far from its body that its inertia is lost to rounding, and a line of two points.
    EXPECT_EQ(Execute("o.create_fixture(SPHERE, 0.001, 1, 5000, 5000)\nput((V(0, 0), V(3, 0)), y=3, density=1)\nrun()"),
              "");
}

TEST_F(Physics2d, BodiesFallBounceAndSleep) {
    ASSERT_EQ(Execute("dull, lively = put(V(1, 1), 0, 5, restitution=0), put(1, 5, 5, 2, restitution=1)\n"
                      "ghost = put(1, 10, 5, collide_mask=2)\nrun(110)"),
              "");
    ExpectResults(
        {{"r(dull.position, dull.mass, lively.mass), lively.position.y > 4, ghost.position.y < -5",
          "('0 1 1 6.3', True, True)"},
         {"run(), dull.sleeping, dull.apply_linear_impulse(V(3, 0), dull.position), r(dull.linear_velocity)",
          "(None, True, None, '3 0')"},
         {"dull.create_fixture(POLYGON, V(1, 1), 3, 2, 0), dull.get_fixture_length(), dull.mass", "(None, 2, 12.0)"},
         {"dull.destroy_fixture(1), dull.destroy_fixture(1), dull.mass", "(None, None, 1.0)"},
         {"setattr(dull, 'rotation', 1), r(dull.position, dull.rotation)", "(None, '0 5 1')"},
         {"s.remove_object(lively), s.remove_object(lively), r(lively.position)", "(True, False, '5 5')"},
         {"s.add_object(lively), s.add_object(lively), len(s.get_objects())", "(True, False, 4)"}});
    EXPECT_TRUE(log_.Has("Object was not in the scene!"));
    EXPECT_TRUE(log_.Has("You can not add same object to tow difference scene !"));
}

TEST_F(Physics2d, FastObjectsHitMovingObjects) {
    ASSERT_EQ(Execute("s.gravity = V(0, 0)\n"
                      "def shoot(y, ball, speed, spin=0, **settings):\n"
                      "    plank = put(V(0.1, 3), 10, y, 5, fixed_rotation=not spin, **settings)\n"
                      "    shot = put(ball, 0 if speed else 8.5, y + (0 if speed else 1), 1)\n"
                      "    shot.linear_velocity, plank.angular_velocity = V(speed, 0), spin\n"
                      "    run(20)\n"
                      "    return shot.position.x < 10 if speed else shot.linear_velocity != V(0, 0)\n"),
              "");
    ExpectResults({{"shoot(100, 0.2, 200)", "True"},
                   {"shoot(120, V(0.2, 0.2), 500)", "True"},
                   {"shoot(140, 0.2, 200, body_type=physics2d.KINEMATIC_BODY)", "True"},
                   {"shoot(160, 0.1, 0, 60)", "True"}});

    // There are too many fast objects to follow them all, but the engine follows the fastest.
    ASSERT_EQ(Execute("for i in range(2000): put(0.05, i, 300, 1).linear_velocity = V(0, 20)"), "");
    ExpectResults({{"shoot(180, 0.2, 200)", "True"}});
}

TEST_F(Physics2d, SleepingBodiesWakeWhenTheGroundChanges) {
    ASSERT_EQ(Execute(R"(
def rest():
    global ground, ball
    s.gravity = V(0, -10)
    ground = put(V(4, 1), 100, 20, body_type=STATIC_BODY, restitution=0)
    ball = put(V(1, 1), 100, 22, 1, restitution=0)
    run(200)
    assert ball.sleeping

def moved(change):
    rest()
    before = ball.position
    exec change in globals()
    run(40)
    after = ball.position
    s.remove_object(ball), s.remove_object(ground)
    return round(after.x - before.x) + 0, round(after.y - before.y) + 0
)"),
              "");
    ExpectResults({
        {"moved('pass')", "(0.0, 0.0)"},
        {"moved('ball.position = V(90, 30)')", "(-10.0, 6.0)"},
        {"moved('s.remove_object(ground)')", "(0.0, -2.0)"},
        {"moved('ground.position = V(100, -20)')", "(0.0, -2.0)"},
        {"moved('ground.active = False')", "(0.0, -2.0)"},
        {"moved('ground.sensor = True')", "(0.0, -2.0)"},
        {"moved('ground.collide_mask = 0')", "(0.0, -2.0)"},
        {"moved('s.gravity = V(0, 10)')", "(0.0, 2.0)"},
        // A shape that is put into the body pushes it out.
        {"moved('ground.position = V(100, 21)')", "(0.0, 1.0)"},
        {"moved('ground.create_fixture(POLYGON, V(1, 1), 1, 0, 1)')", "(0.0, 1.0)"},
        {"moved('other = put(V(2, 1), 97.5, 22, body_type=STATIC_BODY)')[0]", "1.0"},
    });
}

TEST_F(Physics2d, SleepingBodiesWakeWhenTheirJointChanges) {
    ASSERT_EQ(Execute(R"(
def moved(change):
    global hook, lamp, rope
    hook, lamp = put(0.1, 0, 20, body_type=STATIC_BODY), put(0.5, 0, 16, 1, linear_damping=2)
    rope = s.create_distance_joint(hook, lamp, False, V(0, 1), None, 5)
    run(200)
    assert lamp.sleeping
    exec change in globals()
    run(400)
    place = lamp.position
    s.remove_object(hook), s.remove_object(lamp)
    return round(place.x) + 0, round(place.y) + 0
)"),
              "");
    ExpectResults({
        {"moved('pass')", "(0.0, 16.0)"},
        {"moved('hook.position = V(4, 20)')", "(4.0, 16.0)"},
        {"moved('hook.rotation = 3.14')", "(0.0, 14.0)"},
        {"moved('hook.active = False')", "(0.0, 1.0)"},
        {"moved('rope.destroy()')", "(0.0, 1.0)"},
        {"moved('rope.destroy(); run(400); assert lamp.sleeping\\n'\n"
         "      'rope = s.create_distance_joint(hook, lamp, False, None, None, 2)')",
         "(0.0, 18.0)"},
    });
}

TEST_F(Physics2d, FrictionAndBounceChangeDuringAContact) {
    ASSERT_EQ(Execute(R"(
s.gravity = V(4, -10)
crate, slide = put(V(0.5, 0.5), 0, 0.5, 1, restitution=0, friction=1, fixed_rotation=True), []
for grip in 1, 0, 1:
    floor.friction = grip
    run(100)
    before = crate.position.x
    run(20)
    slide.append(crate.position.x > before + 0.1)
s.gravity = V(0, -10)
ball = put(0.5, -20, 0.5, 1, restitution=0)
run(100)
ball.restitution = 1
ball.linear_velocity = V(0, -10)
run(20))"),
              "");
    EXPECT_EQ(Evaluate("slide, ball.position.y > 2"), "([False, True, False], True)");
}

TEST_F(Physics2d, SpringsKeepTheirFrequencyForAnyMass) {
    // At rest, the spring is longer by gravity / (2 pi frequency)^2, for any mass.
    ASSERT_EQ(Execute(R"(
hook, basket = put(0.1, 0, 20, body_type=STATIC_BODY), put(0.5, 0, 17, 1, body_type=physics2d.KINEMATIC_BODY)
spring = s.create_distance_joint(hook, basket, False, None, None, 3, 0.5, 1)
found = []
for change in 'pass', 'basket.body_type = 2', 'basket.density = 9', 'basket.body_type = 1':
    exec change
    run(300)
    found += [basket.position.y, hook.position.y])"),
              "");
    EXPECT_EQ(Evaluate("r(*found)"), "'17 20 16 20 16 20 16 20'");
}

TEST_F(Physics2d, RemovesJointsThatContradictEachOther) {
    // The lift is to be 1 to 3 beside the middle, and 3 below or above it. The gate shares its floor.
    ASSERT_EQ(Execute(R"(
hero, gate, lift = put(V(0.5, 0.5), -9, 0.5, 1), put(V(0.5, 0.5), 20, 2, 1), put(V(0.5, 0.5), 0, 3, 1)
rail = s.create_prismatic_joint(gate, floor, False, None, V(20, 3), V(0, 1), 0, True, -1, 1)
joints = [s.create_prismatic_joint(lift, floor, False, V(0, 1), None, V(1, 0), 0, True, 1, 3),
          s.create_distance_joint(lift, floor, False, V(0, 1), None, 3)]
run(300))"),
              "");
    ExpectResults({{"r(floor.position, hero.position), abs(lift.position.x) + abs(lift.position.y) < 10",
                    "('0 -1 -9 0.5', True)"},
                   {"[joint.destroy() for joint in joints], rail.destroy()", "([False, True], True)"}});
    const auto lines = log_.Lines();
    EXPECT_EQ(std::ranges::count_if(lines, [](const auto &line) { return line.text.find("contradict") + 1; }), 1);
}

TEST_F(Physics2d, RemovingJointsKeepsTheRotationOfOtherBodies) {
    // The wheel's position moves in a large circle around its center of mass. A motor turns the blade.
    ASSERT_EQ(Execute(R"(
s.gravity = V(0, 0)
wheel, hub, blade = put(0.1, 100, 100), put(0.1, 200, 100), put(V(0.2, 9), 200, 109, 1)
wheel.create_fixture(SPHERE, 1.0, 5.0, 6.0, 0.0)
wheel.angular_velocity, hub.body_type, hub.linear_velocity = 70, physics2d.KINEMATIC_BODY, V(60, 0)
axle = s.create_revolute_joint(hub, blade, False, None, V(0, -9), 0, False, 0, 0, True, 70, 1e9)
run(300)
lift = put(V(0.5, 0.5), 0, 3, 1)
joints = [s.create_prismatic_joint(lift, floor, False, V(0, 1), None, V(1, 0), 0, True, 1, 3),
          s.create_distance_joint(lift, floor, False, V(0, 1), None, 3)]
reach = []
for step in range(300):
    run(1)
    reach.append(abs(blade.position.x - hub.position.x)))"),
              "");
    EXPECT_EQ(Evaluate("joints[0].destroy(), r(wheel.angular_velocity), max(reach) < 12"), "(False, '70', True)");
}

TEST_F(Physics2d, PrismaticJointsWorkWithEitherBodyFirst) {
    ASSERT_EQ(Execute(R"(
s.gravity = V(0, 0)
def ride(first, low, high):
    rail, lift = put(0.1, 0, 20, body_type=STATIC_BODY), put(0.5, 0, 20, 1)
    ends = (rail, lift) if first is STATIC_BODY else (lift, rail)
    joint = s.create_prismatic_joint(*ends + (False, None, V(0.2, 0), V(1, 0), 0.5, True, low, high, True, 100, 1))
    run(200)
    return r(lift.position, lift.rotation))"),
              "");
    ExpectResults({{"ride(STATIC_BODY, 0, 1.5)", "'1.3 19.9 0.5'"},
                   {"ride(None, 0, 1.5)", "'-1.1 20.7 -0.5'"},
                   {"ride(STATIC_BODY, 2, 2)", "'1.8 19.9 0.5'"}});
}

TEST_F(Physics2d, JointsLastAsLongAsTheirObjects) {
    ASSERT_EQ(Execute(R"(
def hang(x, make, *arguments):
    hook, weight = put(0.1, x, 20, body_type=STATIC_BODY), put(0.5, x, 18, 1, linear_damping=5)
    return weight, make(hook, weight, False, *arguments)
rod, rodJoint = hang(0, s.create_distance_joint, None, None, 3)
spring, springJoint = hang(5, s.create_distance_joint, None, None, 3, 0.5, 1)
wheel, axle = hang(10, s.create_revolute_joint, V(0, -2), None, 0, False, 0, 0, True, 2, 100)
door, hinge = hang(15, s.create_revolute_joint, V(0, -2), None, 0, True, 0, 0.5, True, 2, 100)
lift, rail = hang(20, s.create_prismatic_joint, V(0, -2), None, V(1, 0), 0, True, 0, 1.5, True, 100, 1)
stuck, glue = hang(25, s.create_friction_joint, V(0, -2), None, 100, 100)
run(300))"),
              "");
    ExpectResults({
        {"r(rod.position.y, spring.position.y, wheel.angular_velocity, door.rotation, lift.position, stuck.position.y)",
         "'17 16.1 2 0.5 21.5 18 18'"},
        {"hinge, hinge.destroy(), hinge.destroy(), s.remove_object(lift), rail.destroy()",
         "(physics2d.joint, True, False, True, False)"},
        {"s.create_friction_joint(rod, lift)", "TypeError: physics.object does not in a physics.scene!"},
        {"s.create_friction_joint(rod, 1)", "TypeError: physics2d.object is needed for body a/b"},
        {"s.create_friction_joint(rod, door, 0, 1)", "TypeError: math3d.vector2 is needed"},
        {"physics2d.scene().create_friction_joint(rod, door)",
         "TypeError: physics2d.object a b are not in this physics2d.scene!"},
    });
    EXPECT_TRUE(log_.Has("Joint has already released!"));
    EXPECT_EQ(Execute("del rodJoint\nrod.sleeping = False\nrun()\nassert rod.position.y < 15"), "");
}

TEST_F(Physics2d, RaysAndSweepsFindTheNearestObject) {
    ASSERT_EQ(
        Execute("row = [put(V(1, 1), x, 5, category=2) for x in 9, 3, 12, 6]\nball = physics2d.object(SPHERE, 1)\n"
                "off = physics2d.object(POLYGON, (V(0, 20), V(1, 20), V(0, 21)))\n"
                "def say(hit): return r(*hit[1:-1]), [int(o.position.x) for o in hit[-1]]"),
        "");
    ExpectResults({
        {"say(s.hit_by_ray_more(V(0, 5), V(20, 5), 2))", "('2 5 -1 0', [3, 6, 9, 12])"},
        {"s.hit_by_ray(V(20, 5), V(0, 5), 2)[3] is row[2]", "True"},
        {"s.hit_by_ray(V(0, 5), V(20, 5)), s.hit_by_ray(V(3, 5), V(3, 5), 2)[0]", "((False, None, None, None), False)"},
        {"say(s.sweep_test_more(ball, V(-4, 5), V(6, 5), 2))[0], s.sweep_test(ball, V(-4, 5), V(26, 5), 2)[4] is "
         "row[1]",
         "('0.5 2 5 -1 0', True)"},
        {"s.sweep_test(off, V(-5, -15), V(5, -15), 2)[0], s.sweep_test(ball, V(3, 5), V(3, 9), 2)[:2]",
         "(True, (True, 0.0))"},
        {"s.sweep_test(row[1], V(3, 5), V(3, 9), 2), s.sweep_test(ball, V(-4, 5), V(6, 5), 2, 0)[0]",
         "((False, None, None, None, None), False)"},
        {"s.sweep_test(ball, 1, 2)", "TypeError: Invalid parameters!"},
        {"row[1].create_fixture(SPHERE, 1, 0, 0.5), say(s.hit_by_ray_more(V(0, 5), V(20, 5), 2))",
         "(None, ('2 5 -1 0', [3, 6, 9, 12]))"},
    });
}

TEST_F(Physics2d, CallbacksReportAndPreventContacts) {
    ASSERT_EQ(Execute(R"(
sensor, banned, masked = put(1, 0, 1.5, sensor=True), put(1, 5, 1.5), put(1, 10, 1.5, collide_mask=0, restitution=0)
names = {sensor: 'sensor', banned: 'banned', masked: 'masked'}
def tell(word):
    def hear(a, b):
        line = word + ' ' + names.get(a, names.get(b))
        if line not in heard: heard.append(line)
    return hear
s.first_collided, s.collided_callback, s.last_collided = tell('first'), tell('touch'), tell('last')
s.contact_filter = lambda a, b: False if banned in (a, b) else None
run()
s.collided_callback = None
s.remove_object(masked))"),
              "");
    EXPECT_EQ(Evaluate("sorted(heard), s.collided_callback"),
              "(['first masked', 'first sensor', 'last masked', 'last sensor', 'touch masked'], None)");
    EXPECT_EQ(Evaluate("setattr(s, 'last_collided', 1)"), "TypeError: callable function or None is needed!");

    // A body with two shapes begins and ends only one contact with the coin that it passes.
    ASSERT_EQ(Execute(R"(
coin, man, steps = put(1, 20, 6, sensor=True, body_type=STATIC_BODY), put(1, 20, 9, 1, restitution=0), []
man.create_fixture(SPHERE, 1, 1, 0.5, 0)
s.first_collided = s.last_collided = lambda a, b: heard.append(coin in (a, b))
s.collided_callback = lambda a, b: man in (a, b) and steps.append(step)
for step in range(120): s.update(1.0 / 60)
assert 0 < len(steps) == len(set(steps)))"),
              "");
    EXPECT_EQ(Evaluate("heard.count(True)"), "2");
}

// The filter is only called when the character is already above the plank.
TEST_F(Physics2d, FastJumperPassesAOneWayPlatform) {
    ASSERT_EQ(
        Execute("plank = put(V(2, 0.1), 0, 3, body_type=STATIC_BODY)\n"
                "man = put(V(0.31, 0.31), 0, 0.31, density=1)\n"
                "s.contact_filter = lambda a, b: plank not in (a, b) or man.position.y > plank.position.y + 0.41\n"
                "man.linear_velocity = V(0, 25)\n"
                "for i in range(10): s.update(1 / 30.0)"),
        "");
    EXPECT_EQ(Evaluate("man.position.y > 5"), "True");
}

TEST_F(Physics2d, CallbacksMayCallAnyFunction) {
    const int errors = python::g_scriptErrorCount;
    ASSERT_EQ(Execute(R"(
a, b = put(1, 0, 0.9), put(1, 0, 9)
joints = [s.create_distance_joint(a, b)]
def meddle(x, y):
    heard.append((s.remove_object(a), s.add_object(physics2d.object(SPHERE, 1)), fails(s.update, 0.1),
                  fails(s.create_friction_joint, a, b)))
    a.position, a.body_type, a.active, a.density = V(7, 7), 1, False, 2
    a.destroy_fixture(0)
    del joints[:]
    s.contact_filter = s.first_collided = None
    raise KeyError
for name in 'contact_filter', 'first_collided':
    setattr(s, name, meddle)
    s.remove_object(a)
    a.position, a.body_type = V(0, 0.9), 2
    s.add_object(a)
    joints.append(s.create_friction_joint(a, b))
    run(1))"),
              "");
    EXPECT_EQ(python::g_scriptErrorCount, errors + 2);
    EXPECT_EQ(Evaluate("heard == [(False, False, 'RuntimeError', 'RuntimeError')] * 2, r(a.position), a.active, "
                       "a.get_fixture_length(), a.mass"),
              "(True, '7 7', False, 1, 0.0)");
    EXPECT_TRUE(log_.Has("You can not add or remove object during callbacks!"));

    // The callback for a removal is called after the removal, and can add the object again.
    EXPECT_EQ(Execute("a.position, a.body_type, a.active = V(0, 0.9), 2, True\nrun(1)\n"
                      "s.last_collided = lambda x, y: heard.append(s.add_object(a))\ns.remove_object(a)\n"
                      "assert heard[-1] is True and a in s.get_objects()"),
              "");
}

TEST_F(Physics2d, ChangesInCallbacksApplyAfterTheStep) {
    ASSERT_EQ(Execute(R"(
coin, block = put(0.2, 0, 0.5, sensor=True, body_type=STATIC_BODY), put(0.5, 9, 9, body_type=STATIC_BODY)
hero = put(0.5, 0, 2, rotation=1)
def meet(a, b):
    heard.append(coin.active)
    coin.active, block.body_type, block.linear_velocity = False, 2, V(6, 0)
    hero.position = V(-9, 5)
s.first_collided = meet
while not heard: run(1))"),
              "");
    EXPECT_EQ(
        Evaluate("heard, coin.active, r(hero.position, hero.rotation), block.body_type, r(block.linear_velocity)"),
        "([True], False, '-9 5 1', 2, '6 0')");
}

TEST_F(Physics2d, ALongStepCountsAsOneStep) {
    // The engine divides a long step. Scripts do not notice: a force acts for the whole step, each contact is
    // reported once, and an object that a callback deactivates stops immediately.
    ASSERT_EQ(Execute(R"(
crate = put(V(0.5, 0.5), 0, 0.5, 1, restitution=0, allow_sleeping=False)
cart = put(V(0.5, 0.5), 0, 90, 1, allow_sleeping=False)
mine = put(V(0.5, 0.5), 9, 0.6, 1)
run()
def stop(a, b):
    if mine in (a, b): mine.active = False
s.collided_callback, s.first_collided = lambda a, b: heard.append(crate in (a, b)), stop
mine.position, mine.linear_velocity, cart.linear_velocity = V(9, 0.6), V(30, -30), V(0, 0)
cart.apply_force(V(60, 0), cart.position)
s.update(0.05)
speed, place = cart.linear_velocity.x, mine.position.x
s.update(0.05))"),
              "");
    ExpectResults({{"r(speed, cart.linear_velocity.x), heard.count(True), place < 9.6", "('3 3', 2, True)"}});
    for (const char *seconds : {"0", "0.001", "0.25", "1000"})
        EXPECT_EQ(Execute("place = cart.position; s.update(" + std::string(seconds) + ")"), "") << seconds;
    // The last step was not divided, because that would take minutes with many objects. The library limits how far a
    // body moves in one step.
    ExpectResults({{"r((cart.position - place).length)", "'2'"}});
}

TEST_F(Physics2d, CallbacksCanTeleportABodyWithANewVelocity) {
    ASSERT_EQ(Execute(R"(
def travel(*changes):
    s.gravity, portal, hero = V(0, 0), put(V(0.5, 2), 5, 9, body_type=STATIC_BODY), put(V(0.5, 0.5), 3, 9, 1)
    hero.linear_velocity = V(5, 0)
    heard[:] = []
    def meet(a, b):
        heard.append(1)
        for name, value in changes: setattr(hero, name, value)
    s.first_collided = meet
    while not heard: run(1)
    s.first_collided = None
    s.remove_object(portal)
    return r(hero.position, hero.linear_velocity, hero.angular_velocity)
place, speed, spin = ('position', V(-9, 50)), ('linear_velocity', V(7, 3)), ('angular_velocity', 2))"),
              "");
    ExpectResults({{"travel(place, speed, spin)", "'-9 50 7 3 2'"},
                   {"travel(speed, spin, place)", "'-9 50 7 3 2'"},
                   {"travel(speed).split()[2]", "'-3.5'"}}); // the hero bounces off
}

TEST_F(Physics2d, ObjectsAreDeletedWithTheirScene) {
    ASSERT_EQ(
        Execute("import _weakref\nball = put(1, 0, 0.9)\njoint = s.create_friction_joint(ball, put(1, 0, 5))\nrun(1)\n"
                "s.last_collided = lambda a, b, s=s: None\nwatch = _weakref.ref(s)\ndel s\ngc.collect()"),
        "");
    ExpectResults({{"watch(), joint.destroy(), fails(getattr, ball, 'mass'), physics2d.scene().add_object(ball)",
                    "(None, False, 'RuntimeError', False)"},
                   {"fails(physics2d.scene().sweep_test, ball, V(0, 0), V(1, 1))", "'RuntimeError'"}});
    EXPECT_TRUE(log_.Has("Object was released already, object run-time id: "));
}

TEST(Physics2dQueries, AllocateNothingAndCanStopAtTheNearestHit) {
    physics2d::IPhyScene2D &scene = *physics2d::GetSystem().CreateScene();
    physics2d::IPhyObject2D *nearest = nullptr;
    for (float x : {9.0f, 6.0f, 3.0f}) {
        nearest = physics2d::GetSystem().CreateCircle(1);
        nearest->SetPosition({x, 0});
        scene.AddObject(nearest);
    }
    EXPECT_EQ(scene.HitByRay({0, 0}, {20, 0}, 1)->GetObjectCount(), 3);
    const size_t calls = heapCalls;
    scene.HitByRay({0, 0}, {20, 0}, 1);
    const auto &found = *scene.RayIntersect({0, 0}, {20, 0}, 1);
    EXPECT_EQ(heapCalls, calls);
    EXPECT_FALSE(found.IsHit());
    EXPECT_EQ(found.objects.back(), nearest);
    scene.Release();
}
