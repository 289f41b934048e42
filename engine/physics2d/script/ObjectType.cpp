// physics2d.object

#include "engine/common/log/LogPrint.h"
#include "engine/physics2d/script/ScriptTypes.h"
#include "engine/script/Mistakes.h"

namespace kivo::physics2d {

using namespace python;

void PyPhyObject2D::RaiseDead(Use) const {
    if (!id) Raise(PyExc_RuntimeError, "physics2d.object.__init__ has not run");
    common::LogError("Object was released already, object run-time id: %d", int(*id));
    Raise(PyExc_RuntimeError, "Object was released already, object run-time id: %d", int(*id));
}

namespace {

using Object = IPhyObject2D;
using VectorArg = Arg<Vector2, "math3d.vector2 is needed!">;

// The interpreter's own words for a call that fails without saying why.
constexpr Literal kNoReason = "error return without exception set";
template <class T>
using Unexplained = Arg<T, kNoReason, &PyExc_SystemError>;
[[noreturn]] void FailUnexplained() { Raise(PyExc_SystemError, kNoReason.text); }

// A circle's radius, a box's half size, or a polygon's points.
using Shape = std::variant<float, Vector2, std::vector<Vector2>>;

std::vector<Vector2> ReadPoints(PyObject *tuple) {
    const auto count = size_t(PyTuple_GET_SIZE(tuple));
    if (count < kFewestPoints)
        common::LogError("You need at least 2 points to build a line, 3 points to build a triangle!");
    if (count > kMostPoints)
        common::LogError("Too many points for polygon, max %d, you gave %d", int(kMostPoints), int(count));
    if (count < kFewestPoints || count > kMostPoints) FailUnexplained();
    std::vector<Vector2> points;
    for (size_t i = 0; i < count; ++i) points.push_back(ReadValue<Unexplained<Vector2>>(PyTuple_GET_ITEM(tuple, i)));
    return points;
}

Shape ReadShape(long type, PyObject *param) {
    if (type == long(ShapeType::Circle)) return ReadValue<Loose<float>>(param).value;
    if (type != long(ShapeType::Polygon)) Raise(PyExc_TypeError, "Inivalid colobject2d type!");
    if (PyTuple_Check(param)) return ReadPoints(param);
    return Value<Vector2>::Read(param, "Single math3d.vector2 or tuple of math3d.vector2 is needed!");
}

void Construct(PyPhyObject2D &self, long type, PyObject *param, Opt<float, 0.0f> density) {
    const Shape shape = ReadShape(type, param);
    if (self.id) Raise(PyExc_RuntimeError, "physics2d.object.__init__ has run before");
    IColSys2D &system = GetSystem();
    Object *object = shape.index() == 0   ? system.CreateCircle(get<0>(shape))
                     : shape.index() == 1 ? system.CreateBox(get<1>(shape))
                                          : system.CreatePolygon(get<2>(shape));
    if (object && !object->SetDensity(density)) std::exchange(object, nullptr)->Release();
    if (!object) Raise(PyExc_ValueError, "Unable to create object!");
    self.id = object->GetId();
    self.Attach(*object, &object->GetScriptLink());
}

void CreateFixture(Self<PyPhyObject2D> self, long type, PyObject *param, Opt<float, 0.0f> density, Opt<float, 0.0f> x,
                   Opt<float, 0.0f> y) {
    const Shape shape = ReadShape(type, param);
    const int count = self->GetFixtureCount();
    Require(shape.index() == 0   ? self->AddCircleFixture(get<0>(shape), density, {x, y})
            : shape.index() == 1 ? self->AddBoxFixture(get<1>(shape), density, {x, y})
                                 : self->AddPolygonFixture(get<2>(shape), density));
    if (self->GetFixtureCount() == count)
        WarnAuthor("no fixture was created: the object is in no scene, or in the midst of its step");
}

void DestroyFixture(Object &self, long index) {
    const int count = self.GetFixtureCount();
    if (std::in_range<uint16_t>(index)) self.DestroyFixture(uint16_t(index));
    if (self.GetFixtureCount() == count)
        WarnAuthor("fixture %ld was not destroyed: the object has %d, or is in the midst of a step", index, count);
}

// An operation of one value that the engine may refuse.
template <auto operation, class T = float>
void Checking(Object &self, T value) {
    Require((self.*operation)(value));
}

void ApplyLinearImpulse(Object &self, VectorArg impulse, VectorArg point) {
    Require(self.ApplyLinearImpulse(impulse, point));
}

void ApplyForce(Object &self, VectorArg force, Opt<PyObject *> point) {
    Require(self.ApplyForce(force, point ? ReadValue<VectorArg>(point).value : Vector2{}));
}

template <auto set>
void SetBits(Self<PyPhyObject2D> self, PyObject *value) {
    if (!PyInt_Check(value)) Raise(PyExc_TypeError, "long is needed!");
    ((*self).*set)(uint16_t(PyInt_AS_LONG(value)));
}

void SetBodyType(Self<PyPhyObject2D> self, PyObject *value) {
    if (!PyInt_Check(value)) FailUnexplained();
    const long type = PyInt_AS_LONG(value);
    if (type < long(BodyType::Static) || type > long(BodyType::Dynamic)) Raise(PyExc_TypeError, "invalid body type!");
    self->SetBodyType(BodyType(type));
}

constexpr Methods<PyPhyObject2D> kMethods = {
    Method<ApplyLinearImpulse>("apply_linear_impulse",
                               "apply_linear_impulse(impulse, point); the point is the world's"),
    Method<Checking<&Object::ApplyAngularImpulse>>("apply_angular_impulse", "apply_angular_impulse(impulse)"),
    Method<ApplyForce>("apply_force", "apply_force(force, point = the world's origin); for the next step"),
    Method<Checking<&Object::ApplyTorque>>("apply_torque", "apply_torque(torque); for the next step"),
    Method<CreateFixture>("create_fixture",
                          "create_fixture(type, param, density = 0.0, offset_x = 0.0, offset_y = 0.0); "
                          "a further shape, for as long as the object stays in its scene"),
    Method<&Object::GetFixtureCount>("get_fixture_length", "get_fixture_length() -> int; 0 outside a scene"),
    Method<DestroyFixture>("destroy_fixture", "destroy_fixture(index); 0 is the object's own shape"),
};

constexpr char kFloat[] = "float is needed!", kBool[] = "bool is needed!";
constexpr char kNumber[] = "a float or int is required!";

constexpr Attributes<PyPhyObject2D> kAttributes = {
    ReadOnly<[](Object &self) { return Long{self.GetId()}; }>("id", "unique among the objects that live"),
    ReadOnly<&Object::GetMass>("mass", "0 outside a scene"),
    Property<&Object::GetRotation, Checking<&Object::SetRotation>>(
        "rotation", kNumber, "radians; setting it also restores the position last set"),
    Property<&Object::GetPosition, Checking<&Object::SetPosition, Unexplained<Vector2>>>(
        "position", nullptr, "setting it also restores the rotation last set"),
    Property<&Object::GetDensity, Checking<&Object::SetDensity>>("density", kNumber,
                                                                 "with 0 a dynamic body has mass 1"),
    Property<&Object::GetBodyType, SetBodyType>("body_type", nullptr, "STATIC_BODY, KINEMATIC_BODY or DYNAMIC_BODY"),
    Property<&Object::GetFriction, Checking<&Object::SetFriction>>("friction", kFloat, "0 at first"),
    Property<&Object::GetRestitution, Checking<&Object::SetRestitution>>("restitution", kFloat, "0.5 at first"),
    Property<&Object::GetLinearVelocity, Checking<&Object::SetLinearVelocity, VectorArg>>("linear_velocity", nullptr,
                                                                                          "only in a scene"),
    Property<&Object::GetAngularVelocity, Checking<&Object::SetAngularVelocity>>(
        "angular_velocity", "float is required!", "radians a second; only in a scene"),
    Property<&Object::GetLinearDamping, Checking<&Object::SetLinearDamping>>("linear_damping", kFloat, "slows its way"),
    Property<&Object::GetAngularDamping, Checking<&Object::SetAngularDamping>>("angular_damping", kFloat,
                                                                               "slows its turn"),
    Property<&Object::IsSensor, &Object::SetSensor>("sensor", kBool, "it is told of contacts and passes through"),
    Property<&Object::GetCategory, SetBits<&Object::SetCategory>>("category", nullptr, "16 bits: what it is"),
    Property<&Object::GetCollideMask, SetBits<&Object::SetCollideMask>>(
        "collide_mask", nullptr, "16 bits: the categories that it collides with"),
    Property<&Object::IsSleeping, &Object::SetSleeping>("sleeping", kBool, "only in a scene"),
    Property<&Object::IsActive, &Object::SetActive>("active", kBool, "else it takes part in nothing; only in a scene"),
    Property<&Object::IsSleepingAllowed, &Object::SetSleepingAllowed>("allow_sleeping", kBool, "True at first"),
    Property<&Object::IsFixedRotation, &Object::SetFixedRotation>("fixed_rotation", kBool, "it never turns"),
};

} // namespace

bool AddObjectType(PyObject *module) {
    return AddType<PyPhyObject2D>(module,
                                  {.name = "physics2d.object",
                                   .doc = "object(type, param, density = 0.0): SPHERE with its radius, or POLYGON "
                                          "with a box's half size or a tuple of 2 to 8 points",
                                   .methods = kMethods,
                                   .attributes = kAttributes,
                                   .init = Init<Construct>,
                                   .text = "physics2d.object",
                                   .hasWeakReferences = true});
}

} // namespace kivo::physics2d
