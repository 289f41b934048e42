// collision.vehicle

#include "engine/collision/IVehicle.h"
#include "engine/collision/script/ScriptTypes.h"
#include "engine/script/Mistakes.h"
#include "engine/world/script/PySpaceObject.h"

namespace kivo::collision {

using namespace python;
using math3d::Vector3;

namespace {

// The vehicle belongs to its model. Any number of script objects may control it.
struct PyVehicle {
    // The shared pointer from lock ends with its statement, so it does not keep the vehicle alive
    // for the caller. The model does that. Use the reference within the current call, and never
    // store it.
    IVehicle &Require() const {
        IVehicle *found = vehicle.lock().get();
        if (!found) Raise(PyExc_RuntimeError, "vehicle has been destroy! ");
        return *found;
    }

    // Empty if Construct found no vehicle, and expired once the model has let go of it. Require
    // treats both alike.
    std::weak_ptr<IVehicle> vehicle;
};

// Returns null for None, and for an object that has been destroyed.
world::ISpaceObject *ReadSpaceObject(PyObject *value) {
    // None is a valid way to say "no object", so it must be sorted out before the type check,
    // which would raise an error for it.
    if (value == Py_None) return nullptr;
    const world::PySpaceObject *wrapper = As<world::PySpaceObject>(value);
    if (!wrapper) Raise(PyExc_TypeError, "a world.space_object or None is required!");
    return wrapper->Get();
}

// Anything that is not a vector, None included, silently counts as (0, 0, 0). Only a vector with
// numbers beyond the limits raises an error.
Vector3 VectorOrZero(PyObject *value) {
    const Vector3 vector = As<Vector3>(value) ? *As<Vector3>(value) : Vector3{};
    RequireWithinLimits(vector);
    return vector;
}

// Follows the owner to its physics and from there to a vehicle. If any link is missing, the script
// object is still created, but empty, and the error comes only when a method is called. Calling
// __init__ again is allowed, and points the object at another vehicle.
void Construct(PyVehicle &self, PyObject *owner) {
    const world::ISpaceObject *object = ReadSpaceObject(owner);
    auto *physics = object ? object->GetPhysicsListener() : nullptr;
    IVehicle *vehicle = physics ? physics->AsVehicle() : nullptr;
    self.vehicle = vehicle ? vehicle->GetWeakLink() : std::weak_ptr<IVehicle>();
}

// Serves the three setters that take a value and a wheel. A vehicle that is gone is reported
// before a bad number is.
template <auto set>
void SetOfWheel(const PyVehicle &self, float value, int wheel) {
    IVehicle &vehicle = self.Require();
    RequireWithinLimits(value);
    // Only warns and then still makes the call, since BulletVehicle checks the index again and
    // ignores a wheel it does not have. With four wheels, 0 to 3 are valid and 4 gives the
    // warning.
    if (wheel < 0 || wheel >= vehicle.GetNumWheels()) WarnAuthor("the vehicle has no wheel %d", wheel);
    (vehicle.*set)(value, wheel);
}

// Returns false if there is no object to show as the wheel, and then does not even read the point.
// BulletVehicle::AddWheel also returns false for a radius that is not above 0, and for a negative
// spring length. Numbers beyond the limits raise an error instead.
bool CreateWheel(const PyVehicle &self, PyObject *shown, PyObject *point, float radius, float restLength,
                 bool isFront) {
    IVehicle &vehicle = self.Require();
    world::ISpaceObject *object = ReadSpaceObject(shown);
    RequireWithinLimits(radius, restLength);
    return object && vehicle.AddWheel(object, VectorOrZero(point), {radius, restLength, isFront});
}

constexpr Methods<PyVehicle> kMethods = {
    Method<SetOfWheel<&IVehicle::ApplyEngineForce>>("apply_engine_force",
                                                    "apply_engine_force(force, wheel)\n"
                                                    "Drives a wheel with this force, until you set another one."),
    Method<SetOfWheel<&IVehicle::SetBrake>>("set_brake", "set_brake(brake, idx):\n"
                                                         "Brakes a wheel, if it has no engine force."),
    Method<SetOfWheel<&IVehicle::SetSteeringValue>>("set_steering",
                                                    "set_steering(sterring, idx):\n"
                                                    "Turns a wheel to the left, by an angle in degrees."),
    Method<[](const PyVehicle &self, PyObject *up) { self.Require().SetCoordinate(VectorOrZero(up)); }>(
        "set_coordinate", "set_coordinate(up):\n"
                          "Sets which axis of the vehicle points up."),
    Method<[](const PyVehicle &self) { self.Require().ResetSuspension(); }>(
        "reset_suspension", "reset_suspension()\n"
                            "Relaxes the springs, for example after you have placed the vehicle."),
    Method<CreateWheel>(
        "create_wheel",
        "create_wheel(point_bone, radius, front_wheel)\nAdds a wheel. Takes five arguments: the wheel's object, its "
        "point on the chassis, its radius, the length of its spring, and whether it is in front."),
};

} // namespace

// CreateScriptModule looks for this type by name to see whether the module is complete. Change the
// name only in both places, and keep this type the last one added.
bool AddVehicleType(PyObject *module) {
    return AddType<PyVehicle>(module,
                              {.name = "collision.vehicle",
                               .doc = "\t\t\t\t\t\t\t collision.vehicle 载具控制器\n\t\t\t\t\t\t\t \n\t\t\t\t\t\t\t \n",
                               .methods = kMethods,
                               .init = Init<Construct>,
                               .text = "vehicle"});
}

} // namespace kivo::collision
