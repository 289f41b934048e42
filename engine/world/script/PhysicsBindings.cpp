// The members of world.scene and world.model for collisions and physics.

#include "engine/collision/IPyCollision.h"
#include "engine/collision/IRagdoll.h"
#include "engine/collision/ISceneCol.h"
#include "engine/collision/script/Numbers.h"
#include "engine/math3d/AABB.h"
#include "engine/script/Extend.h"
#include "engine/script/Flag.h"
#include "engine/world/WorldState.h"
#include "engine/world/script/ModelArguments.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/ScriptValues.h"
#include "engine/world/script/WorldModule.h"

namespace kivo::world {

using namespace python;
using collision::IRagdoll;
using collision::ISceneCol;
using collision::RequireWithinLimits;
using math3d::Vector3;

namespace {

// Null until SetPyCollision is called. GetSceneCol and ReadColObject both test it, and code added
// here has to do so as well.
collision::IPyCollision *g_pyCollision = nullptr;

// --- Scenes

Ref GetSceneCol(IScene &self) {
    ISceneCol *scene = self.GetColScene(true);
    // The result is an empty Ref if either the collision scene or the collision bindings are
    // missing.
    return scene && g_pyCollision ? Checked(g_pyCollision->CreatePySceneCol(*scene)) : Ref();
}

using PushArg = VectorArg<"Invalid parameter!">;

// Returns the collision scene, or null if there is none. A strong push first breaks open the models that it reaches.
ISceneCol *BeginPush(Self<PyScene> &self, const Vector3 &center, const Vector3 &half, float strength) {
    // The push must exceed the limit; one that just equals it opens nothing. The box is given by
    // its two corners and its half size: the center (10, 0, 0) with a half of 2 on each axis spans
    // (12, 2, 2) to (8, -2, -2).
    if (self->GetColScene(false) && strength > g_worldSettings.explodeLowerLimit)
        self->TriggerOpenModels({center + half, center - half, half});
    // Asked for again instead of being kept from above, so that the caller gets the scene as it is
    // after the models were opened.
    return self->GetColScene(false);
}

void ExplodeInScene(Self<PyScene> self, PushArg center, float radius, float impulse) {
    // Comes first, so that the numbers are checked before any model is broken open.
    RequireWithinLimits(center.value, radius, impulse);
    // Models are opened within a cube around the center, while Explode gets the radius. With a
    // radius of 2 the cube's corners are about 3.46 away, so a model can break open although it
    // lies outside the radius.
    if (ISceneCol *scene = BeginPush(self, center, {radius, radius, radius}, impulse))
        scene->Explode(center, radius, impulse);
}

void ApplyImpulseInScene(Self<PyScene> self, PushArg center, PushArg half, PushArg impulse) {
    RequireWithinLimits(center.value, half.value, impulse.value);
    // The limit is compared with the length of the impulse, whatever its direction: (3, 4, 0)
    // counts as 5.
    if (ISceneCol *scene = BeginPush(self, center, half, impulse.value.Length()))
        scene->ApplyImpulse(center, half, impulse);
}

constexpr Methods<PyScene> kSceneMethods = {
    Method<ExplodeInScene>("explode", "explode(center, radius, impulse)\n"
                                      "Pushes all bodies within the radius away from the center. A strong impulse also "
                                      "breaks models loose that have the flag ENABLE_PHYSICS."),
    Method<ApplyImpulseInScene>("apply_impulse",
                                "apply_impulse(center, half, impulse)\n"
                                "Pushes all bodies in a box in one direction. half is half the size of the box."),
};
constexpr Attributes<PyScene> kSceneAttributes = {ReadOnly<GetSceneCol>(
    "scene_col", "collision.scene_col, read-only: The collision objects and the physics of the scene.")};

// --- Collisions of models

collision::IColObject &ReadColObject(PyObject *value) {
    // The null test must stand first, as || then skips the call through the pointer. Without
    // collision bindings, every argument is refused as a wrong type.
    if (!g_pyCollision || !g_pyCollision->IsColObject(value)) Raise(PyExc_TypeError, "a collision object is required!");
    collision::IColObject *object = g_pyCollision->GetColObject(value);
    // The type was right, but the wrapper has no collision object behind it. That is a
    // RuntimeError, so scripts can tell the two cases apart.
    if (!object) Raise(PyExc_RuntimeError, "Invalid collision object!");
    return *object;
}

bool BindColObj(IModel &self, PyObject *object, const char *bone) {
    // An empty name stands for the model itself and is not looked up. An unknown bone gives a
    // warning only: the binding is still tried, and its result goes to the script.
    if (*bone && GetPlayer(self).FindBone(bone) == kNoBone)
        WarnAuthor("%s has no bone %s", self.GetResName().c_str(), bone);
    return self.BindColObj(ReadColObject(object), bone);
}
bool UnbindColObj(IModel &self, PyObject *object) { return self.UnbindColObj(ReadColObject(object)); }

void SetCollisionActive(IModel &self, bool active) {
    // Only switching on is refused, and only while physics is enabled. Switching off goes through
    // in every state.
    if (!active || !self.IsPhysicsEnable()) return self.ActiveCollision(active);
    // Logs instead of raising, so the script carries on and the state stays as it was.
    common::LogError("Can't not active collision which has physics enable! %s", self.GetResName().c_str());
}

// --- Ragdolls. Without one, these do nothing and return the same

template <auto operation, class... Values>
bool CallRagdoll(IModel &self, const Values &...values) {
    // Comes before the ragdoll is looked up, so that the numbers of a call are checked in the same
    // way for models without one.
    RequireWithinLimits(values...);
    // The operation is a pointer to a member function fixed at compile time, and values are its
    // arguments. What it returns is dropped.
    if (IRagdoll *ragdoll = IRagdoll::Of(self)) (ragdoll->*operation)(values...);
    return true;
}

// The error text is a template argument, so each method in the table can have its own message and
// still share this code.
template <auto operation, Literal error>
bool CallRagdollWithVector(IModel &self, VectorArg<error> vector) {
    return CallRagdoll<operation>(self, vector.value);
}

template <auto operation>
bool CallRagdollWithNumber(IModel &self, float number) {
    return CallRagdoll<operation>(self, number);
}

// Takes whatever the script passes and uses none of it, so rewind() and rewind(1) do the same. The
// operation itself must have no parameters.
template <auto operation>
bool CallRagdollIgnoringArguments(Self<PyModel> self, Arguments) {
    return CallRagdoll<operation>(*self);
}

bool ExplodeRagdoll(IModel &self, VectorArg<"invalid parameter for explode center!"> center, float radius,
                    float impulse) {
    return CallRagdoll<&IRagdoll::Explode>(self, center.value, radius, impulse);
}

// Drops the True of CallRagdoll, so this method returns nothing to the script, unlike SetDamping
// or ExplodeRagdoll.
void ScaleLinearSpeed(IModel &self, VectorArg<"invalid parameter, need to be math3d.vector!"> factors) {
    CallRagdoll<&IRagdoll::ScaleLinearVelocity>(self, factors.value);
}

bool SetDamping(IModel &self, float linear, float angular) {
    return CallRagdoll<&IRagdoll::SetDamping>(self, linear, angular);
}

Ref GetCenterOfMass(IModel &self) {
    const IRagdoll *ragdoll = IRagdoll::Of(self);
    // The two results differ in type, hence the Ref. A script has to rule out True before it uses
    // the result as a vector.
    return ragdoll ? MakeValue(ragdoll->GetCenterOfMass()) : MakeValue(true);
}

// explode and apply_impulse also exist on scenes. These versions act on the ragdoll of this model
// and do not go through BeginPush, so they break no other models open.
constexpr Methods<PyModel> kModelMethods = {
    Method<BindColObj>("bind_col_obj",
                       "bind_col_obj(col_obj, bone_name) -> bool\n"
                       "Lets a collision object follow a bone, or the model itself if the name is empty."),
    Method<UnbindColObj>("unbind_col_obj", "unbind_col_obj(col_obj) -> bool\n"
                                           "Detaches a collision object."),
    Method<CallRagdollWithVector<&IRagdoll::ApplyLinearVelocity, "need math3d.vector3">>(
        "apply_linear_velocity", "apply_linear_velocity(vel)\n"
                                 "Throws the bodies of the ragdoll in a direction."),
    Method<CallRagdollWithVector<&IRagdoll::ApplyImpulse, "need math3d.vector3">>(
        "apply_impulse", "apply_impulse(imp)\n"
                         "Pushes the ragdoll, at the body with the most joints."),
    Method<ScaleLinearSpeed>("phy_scale_linear_speed",
                             "phy_scale_linear_speed(scalar)\n"
                             "Multiplies the speed of the ragdoll by a factor for each axis."),
    Method<ExplodeRagdoll>("explode", "explode(center, radius, impulse)\n"
                                      "Pushes this ragdoll away from a point."),
    Method<GetCenterOfMass>("get_center_of_mass",
                            "get_center_of_mass() -> vector\n"
                            "Returns the center of the ragdoll's mass, or True if there is no ragdoll."),
    Method<CallRagdollWithNumber<&IRagdoll::SetGravityScale>>(
        "set_gravity_scale", "set_gravity_scale(scale)\n"
                             "Sets how strongly gravity pulls the ragdoll, where 1 is normal."),
    Method<SetDamping>("set_damping", "set_damping(linear, angular)\n"
                                      "Sets how fast the bodies of the ragdoll lose speed and rotation."),
    Method<CallRagdollWithNumber<&IRagdoll::StartRecord>>("record", "record(seconds)\n"
                                                                    "Records how the ragdoll moves, for this time."),
    Method<CallRagdollIgnoringArguments<&IRagdoll::Rewind>>("rewind", "rewind()\n"
                                                                      "Plays the recording backwards."),
    Method<CallRagdollIgnoringArguments<&IRagdoll::StopRecorder>>("stop_recorder",
                                                                  "stop_recorder()\n"
                                                                  "Ends the recording or its playback."),
};

// active_collision is set through SetCollisionActive, which looks at the state behind
// physics_enable. A script that wants the model's own shapes active must therefore set
// physics_enable to False first.
constexpr Attributes<PyModel> kModelAttributes = {
    Property<&IModel::IsCollisionActive, SetCollisionActive, Flag>(
        "active_collision", nullptr, "bool: Whether the model's own collision shapes are active."),
    Property<&IModel::IsPhysicsEnable, &IModel::SetPhysicsEnable>(
        "physics_enable", "model.enable_physcis = True/False !",
        "bool: Whether the model is a ragdoll. While it is one, its animations stop."),
    ReadOnly<&IModel::HasPhysics>("has_physics", "bool, read-only: Whether the model's file has a ragdoll."),
};

} // namespace

// Just stores the pointer, without taking ownership. Passing null puts the scene_col getter and
// the bind methods back to their state without collision bindings.
void SetPyCollision(collision::IPyCollision *pyCollision) { g_pyCollision = pyCollision; }

// The chain stops at the first group that fails, so the model's members are added only once those
// of the scene are in place.
bool AddPhysicsBindings(PyObject *) {
    return AddMethods<PyScene>(kSceneMethods) && AddAttributes<PyScene>(kSceneAttributes) &&
           AddMethods<PyModel>(kModelMethods) && AddAttributes<PyModel>(kModelAttributes);
}

} // namespace kivo::world
