// physics2d.joint, and the methods of physics2d.scene that make one

#include "engine/common/log/LogPrint.h"
#include "engine/physics2d/script/ScriptTypes.h"

namespace kivo::physics2d {

using namespace python;

namespace {

struct PyPhyJoint2D {
    std::unique_ptr<IPhyJoint2D> joint;
};

bool Destroy(PyPhyJoint2D &self) {
    if (self.joint && self.joint->Destroy()) return true;
    common::LogError("Joint has already released!");
    return false;
}

constexpr Methods<PyPhyJoint2D> kMethods = {
    Method<Destroy>("destroy", "destroy() -> bool\n"
                               "Ends the joint. Returns False if it has ended before."),
};

using Flag = Opt<bool, false>;
using Number = Opt<float, 0.0f>;
using Point = Opt<PyObject *>; // None keeps the default

IPhyObject2D &ReadBody(PyObject *argument) {
    IPhyObject2D *object = Value<PyPhyObject2D>::Read(argument, "physics2d.object is needed for body a/b").Get();
    if (!object) Raise(PyExc_RuntimeError, "body_a has already released by other!");
    if (!object->IsInScene()) Raise(PyExc_TypeError, "physics.object does not in a physics.scene!");
    return *object;
}

Vector2 ReadPoint(Point point, Vector2 fallback = {}) {
    return point && point != Py_None ? Value<Vector2>::Read(point, "math3d.vector2 is needed") : fallback;
}

// Reads the arguments that all kinds share.
JointDef ReadEnds(const PyPhyScene2D &self, PyObject *a, PyObject *b, bool collide, Point anchorA, Point anchorB) {
    const IPhyScene2D &scene = self.GetScene();
    if (scene.IsStepping()) Raise(PyExc_RuntimeError, "Do not create joint dulring physics callback!");
    JointDef def{&ReadBody(a), &ReadBody(b), collide};
    if (!scene.Contains(*def.a) || !scene.Contains(*def.b))
        Raise(PyExc_TypeError, "physics2d.object a b are not in this physics2d.scene!");
    def.anchorA = ReadPoint(anchorA);
    def.anchorB = ReadPoint(anchorB);
    return def;
}

Ref Make(const PyPhyScene2D &self, JointDef def, const decltype(JointDef::kind) &kind) {
    def.kind = kind;
    std::unique_ptr<IPhyJoint2D> joint = self.GetScene().CreateJoint(def);
    if (!joint) Raise(PyExc_ValueError, "unable to create physics2d.joint");
    return Instance<PyPhyJoint2D>::Make({std::move(joint)});
}

Ref CreateDistance(PyPhyScene2D &self, PyObject *a, PyObject *b, Flag collide, Point anchorA, Point anchorB,
                   Opt<float, 1.0f> length, Number frequency, Number damping) {
    return Make(self, ReadEnds(self, a, b, collide, anchorA, anchorB), DistanceJoint{length, frequency, damping});
}

Ref CreateRevolute(PyPhyScene2D &self, PyObject *a, PyObject *b, Flag collide, Point anchorA, Point anchorB,
                   Number angle, Flag limit, Number lower, Number upper, Flag motor, Number speed, Number torque) {
    return Make(self, ReadEnds(self, a, b, collide, anchorA, anchorB),
                RevoluteJoint{angle, {limit, lower, upper}, {motor, speed, torque}});
}

Ref CreateFriction(PyPhyScene2D &self, PyObject *a, PyObject *b, Flag collide, Point anchorA, Point anchorB,
                   Number force, Number torque) {
    return Make(self, ReadEnds(self, a, b, collide, anchorA, anchorB), FrictionJoint{force, torque});
}

Ref CreatePrismatic(PyPhyScene2D &self, PyObject *a, PyObject *b, Flag collide, Point anchorA, Point anchorB,
                    Point axis, Number angle, Flag limit, Number lower, Number upper, Flag motor, Number force,
                    Number speed) {
    const JointDef ends = ReadEnds(self, a, b, collide, anchorA, anchorB);
    return Make(self, ends,
                PrismaticJoint{ReadPoint(axis, {1, 0}), angle, {limit, lower, upper}, {motor, speed, force}});
}

constexpr Methods<PyPhyScene2D> kSceneMethods = {
    Method<CreateDistance>("create_distance_joint",
                           "create_distance_joint(body_a, body_b, collide = False, anchor_a, anchor_b, len = 1.0, fre "
                           "= 0.0, damp = 0.0) -> joint\n"
                           "Keeps two points at a distance. With a frequency it is a spring, otherwise a rod. Anchors "
                           "are vectors from the middle of each object."),
    Method<CreateRevolute>("create_revolute_joint",
                           "create_revolute_joint(body_a, body_b, collide = False, anchor_a, anchor_b, ref_angle, "
                           "limit, lower_angle, upper_angle, motor, motor_speed, max_torque) -> joint\n"
                           "Lets two objects turn about a common point, like a hinge. Angles are in radians, and the "
                           "speed in radians per second."),
    Method<CreateFriction>(
        "create_friction_joint",
        "create_friction_joint(body_a, body_b, collide = False, anchor_a, anchor_b, max_force, max_torque) -> joint\n"
        "Slows how two objects move and turn against each other. Without max_force and max_torque it has no effect."),
    Method<CreatePrismatic>(
        "create_prismatic_joint",
        "create_prismatic_joint(body_a, body_b, collide = False, anchor_a, anchor_b, axis = (1, 0), ref_angle, "
        "enable_limit, min_translation, max_translation, enable_motor, max_torque, motor_speed) -> joint\n"
        "Lets one object slide along an axis of the other, like a drawer or a lift."),
};

} // namespace

std::span<const MethodOf<PyPhyScene2D>> JointMethods() { return kSceneMethods; }

bool AddJointType(PyObject *module) {
    return AddType<PyPhyJoint2D>(
        module, {.name = "physics2d.joint",
                 .doc = "Holds two objects of a scene together. It ends when nothing refers to it anymore.",
                 .methods = kMethods,
                 .refusal = {&PyExc_RuntimeError, "Use physics2d.scene.create_xxx_joint() instead!"},
                 .text = "physics2d.joint",
                 .hasWeakReferences = true});
}

} // namespace kivo::physics2d
