// physics2d.object

#include "engine/common/log/LogPrint.h"
#include "engine/framework/Format.h"
#include "engine/physics2d/script/ScriptTypes.h"
#include "engine/script/Mistakes.h"

namespace kivo::physics2d {

using namespace python;

void PyPhyObject2D::RaiseDestroyed(Use) const {
    if (!id) Raise(PyExc_RuntimeError, "physics2d.object.__init__ has not run");
    common::LogError("Object was released already, object run-time id: %d", int(*id));
    Raise(PyExc_RuntimeError, "Object was released already, object run-time id: %d", int(*id));
}

namespace {

using Object = IPhyObject2D;
using VectorArg = Arg<Vector2, "math3d.vector2 is needed!">;

// A circle's radius, a box's half size, or a polygon's points.
using Shape = std::variant<float, Vector2, std::vector<Vector2>>;

constexpr char kShapeWanted[] = "Single math3d.vector2 or tuple of math3d.vector2 is needed!";

std::vector<Vector2> ReadPoints(PyObject *tuple) {
    std::vector<Vector2> points;
    for (size_t i = 0; i < size_t(PyTuple_GET_SIZE(tuple)); ++i)
        points.push_back(Value<Vector2>::Read(PyTuple_GET_ITEM(tuple, i), kShapeWanted));
    std::string mistake;
    if (points.size() < kMinPoints)
        mistake = "You need at least 2 points to build a line, 3 points to build a triangle!";
    if (points.size() > kMaxPoints)
        mistake = sys::Format("Too many points for polygon, max %d, you gave %d", int(kMaxPoints), int(points.size()));
    if (mistake.empty()) return points;
    common::LogError("%s", mistake.c_str());
    Raise(PyExc_ValueError, "%s", mistake.c_str());
}

Shape ReadShape(long type, PyObject *param) {
    if (type == long(ShapeType::Circle)) return ReadValue<Loose<float>>(param).value;
    if (type != long(ShapeType::Polygon)) Raise(PyExc_TypeError, "Inivalid colobject2d type!");
    if (PyTuple_Check(param)) return ReadPoints(param);
    return Value<Vector2>::Read(param, kShapeWanted);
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
        WarnAuthor("cannot create the fixture: the object is not in a scene, or the scene is updating");
}

void DestroyFixture(Object &self, long index) {
    const int count = self.GetFixtureCount();
    // If contacts end, a callback may delete the object.
    if (!std::in_range<uint16_t>(index) || !self.DestroyFixture(uint16_t(index)))
        WarnAuthor("cannot destroy fixture %ld: the object has %d, or the scene is updating", index, count);
}

// Calls a setter with one value, and raises an error if the engine rejects it.
template <auto operation, class T = float>
void Checking(Object &self, T value) {
    Require((self.*operation)(value));
}

// Outside a scene, there is no simulated body that could keep the value. Warns about that, unless a new body starts
// with it anyway.
template <class T>
void WarnOutsideScene(const Object &self, const char *name, const T &value, const T &fresh = {}) {
    if (!self.IsInScene() && value != fresh) WarnAuthor("%s has no effect: the object is not in a scene", name);
}

template <auto apply, Literal name>
void Push(Object &self, float strength) {
    Require((self.*apply)(strength));
    WarnOutsideScene(self, name.text, strength);
}

void SetLinearVelocity(Object &self, VectorArg velocity) {
    Require(self.SetLinearVelocity(velocity));
    WarnOutsideScene(self, "linear_velocity", velocity.value);
}

void SetActive(Object &self, bool active) {
    WarnOutsideScene(self, "active", active, true);
    self.SetActive(active); // a callback may delete it
}

void SetSleeping(Object &self, bool sleeping) {
    self.SetSleeping(sleeping);
    WarnOutsideScene(self, "sleeping", sleeping);
}

void ApplyLinearImpulse(Object &self, VectorArg impulse, VectorArg point) {
    Require(self.ApplyLinearImpulse(impulse, point));
    WarnOutsideScene(self, "apply_linear_impulse", impulse.value);
}

void ApplyForce(Object &self, VectorArg force, Opt<PyObject *> point) {
    Require(self.ApplyForce(force, point ? ReadValue<VectorArg>(point).value : Vector2{}));
    WarnOutsideScene(self, "apply_force", force.value);
}

template <auto set>
void SetBits(Self<PyPhyObject2D> self, PyObject *value) {
    if (!PyInt_Check(value)) Raise(PyExc_TypeError, "long is needed!");
    ((*self).*set)(uint16_t(PyInt_AS_LONG(value)));
}

void SetBodyType(Self<PyPhyObject2D> self, PyObject *value) {
    const long type = PyInt_Check(value) ? PyInt_AS_LONG(value) : -1;
    if (type < long(BodyType::Static) || type > long(BodyType::Dynamic)) Raise(PyExc_TypeError, "invalid body type!");
    self->SetBodyType(BodyType(type));
}

constexpr Methods<PyPhyObject2D> kMethods = {
    Method<ApplyLinearImpulse>("apply_linear_impulse", "apply_linear_impulse(impulse, point)\n"
                                                       "Pushes the object at once, at a point in the world."),
    Method<Push<&Object::ApplyAngularImpulse, "apply_angular_impulse">>("apply_angular_impulse",
                                                                        "apply_angular_impulse(impulse)\n"
                                                                        "Turns the object at once."),
    Method<ApplyForce>("apply_force", "apply_force(force, point = the world's origin)\n"
                                      "Pushes the object during the next step, at a point in the world. Pass the "
                                      "object's position, or the object also spins."),
    Method<Push<&Object::ApplyTorque, "apply_torque">>("apply_torque", "apply_torque(torque)\n"
                                                                       "Turns the object during the next step."),
    Method<CreateFixture>("create_fixture",
                          "create_fixture(type, param, density = 0.0, offset_x = 0.0, offset_y = 0.0)\n"
                          "Adds another shape to the object, which must be in a scene. It is lost when the object "
                          "leaves the scene. The offset has no effect on a tuple of points."),
    Method<&Object::GetFixtureCount>("get_fixture_length", "get_fixture_length() -> int\n"
                                                           "Returns the number of shapes, or 0 outside a scene."),
    Method<DestroyFixture>("destroy_fixture", "destroy_fixture(index)\n"
                                              "Removes a shape that create_fixture has added. 0 is the object's own."),
};

constexpr char kFloat[] = "float is needed!", kBool[] = "bool is needed!";
constexpr char kNumber[] = "a float or int is required!";

constexpr Attributes<PyPhyObject2D> kAttributes = {
    ReadOnly<[](Object &self) { return Long{self.GetId()}; }>("id",
                                                              "int, read-only: A number that no other object has."),
    ReadOnly<&Object::GetMass>("mass",
                               "float, read-only: The mass, which follows from size and density. 0 outside a scene."),
    Property<&Object::GetRotation, Checking<&Object::SetRotation>>(
        "rotation", kNumber,
        "float: The rotation in radians. Setting it also restores the position that was set last."),
    Property<&Object::GetPosition, Checking<&Object::SetPosition, VectorArg>>(
        "position", nullptr, "vector2: The position. Setting it also restores the rotation that was set last."),
    Property<&Object::GetDensity, Checking<&Object::SetDensity>>(
        "density", kNumber, "float: The mass per area. With 0, a body that moves has a mass of 1."),
    Property<&Object::GetBodyType, SetBodyType>("body_type", nullptr,
                                                "int: STATIC_BODY never moves, KINEMATIC_BODY moves only by its "
                                                "velocity, and DYNAMIC_BODY falls and is pushed."),
    Property<&Object::GetFriction, Checking<&Object::SetFriction>>(
        "friction", kFloat, "float: How strongly the object holds on to others. At first it is 0."),
    Property<&Object::GetRestitution, Checking<&Object::SetRestitution>>(
        "restitution", kFloat, "float: How strongly the object bounces, from 0 to 1. At first it is 0.5."),
    Property<&Object::GetLinearVelocity, SetLinearVelocity>(
        "linear_velocity", nullptr, "vector2: The speed in units per second. Set it after add_object."),
    Property<&Object::GetAngularVelocity, Push<&Object::SetAngularVelocity, "angular_velocity">>(
        "angular_velocity", "float is required!",
        "float: The speed of rotation in radians per second. Set it after add_object."),
    Property<&Object::GetLinearDamping, Checking<&Object::SetLinearDamping>>("linear_damping", kFloat,
                                                                             "float: How fast the object loses speed."),
    Property<&Object::GetAngularDamping, Checking<&Object::SetAngularDamping>>(
        "angular_damping", kFloat, "float: How fast the object stops turning."),
    Property<&Object::IsSensor, &Object::SetSensor>(
        "sensor", kBool,
        "bool: If True, others pass through the object. The scene still calls first_collided and last_collided, but "
        "not collided_callback."),
    Property<&Object::GetCategory, SetBits<&Object::SetCategory>>(
        "category", nullptr, "int: 16 bits that say what the object is. At first it is 1."),
    Property<&Object::GetCollideMask, SetBits<&Object::SetCollideMask>>(
        "collide_mask", nullptr,
        "int: 16 bits: the categories that the object collides with. At first these are all. Two objects collide only "
        "if both masks allow it."),
    Property<&Object::IsSleeping, SetSleeping>(
        "sleeping", kBool, "bool: Whether the object rests, which saves time. Set it after add_object."),
    Property<&Object::IsActive, SetActive>(
        "active", kBool, "bool: Whether the object takes part in the scene. Set it after add_object."),
    Property<&Object::IsSleepingAllowed, &Object::SetSleepingAllowed>(
        "allow_sleeping", kBool, "bool: Whether the object may rest. At first it may."),
    Property<&Object::IsFixedRotation, &Object::SetFixedRotation>("fixed_rotation", kBool,
                                                                  "bool: Whether the object never turns."),
};

} // namespace

bool AddObjectType(PyObject *module) {
    return AddType<PyPhyObject2D>(module,
                                  {.name = "physics2d.object",
                                   .doc = "object(type, param, density = 0.0)\n"
                                          "A body. For SPHERE, param is the radius. For POLYGON, it is half "
                                          "the size of a box, or a tuple of 2 to 8 points as vector2, in any order.",
                                   .methods = kMethods,
                                   .attributes = kAttributes,
                                   .init = Init<Construct>,
                                   .text = "physics2d.object",
                                   .hasWeakReferences = true});
}

} // namespace kivo::physics2d
