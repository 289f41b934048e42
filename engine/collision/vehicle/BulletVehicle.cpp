/*
 * Simulates a car with Bullet's raycast vehicle: one rigid chassis, with wheels that are rays and
 * not bodies. Create builds the chassis from XML, OnBind makes the vehicle for the world of a
 * scene, and Activate puts both into that world. After the steps, PostStepUpdate copies the poses
 * to the model and to the wheel nodes. The vehicle exists only between OnBind and OnUnbind, so the
 * wheel methods go through WaitForVehicle, which also waits for a running step. The pose last
 * shown is remembered, so that Activate can tell whether the model has been moved meanwhile.
 */
#include "engine/collision/vehicle/BulletVehicle.h"

#include "engine/collision/objects/ColObject.h"
#include "engine/collision/ragdoll/BodyShape.h"
#include "engine/collision/vehicle/RaycastVehicle.h"
#include "engine/common/memory/Held.h"
#include "engine/math3d/Angles.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/model/IPhysicsBones.h"

#include <BulletCollision/CollisionShapes/btConvexShape.h>

namespace kivo::collision {

using common::LogError;

namespace {

// Used if the configuration gives no mass.
constexpr float kDefaultMass = 800;
// The model's node is shown this far above the origin of the chassis. SyncToModel adds it and
// Activate takes it off again, so both must use the same value.
constexpr float kModelAboveChassis = 1;

struct Axes {
    Vector3 up;
    int rightIndex, upIndex, forwardIndex;
};
// Each row gives an up vector and the indices of the right, up and forward axes, where 0 is x, 1
// is y and 2 is z. With y up, right is x and forward is z, hence 0, 1, 2. In each row the three
// indices must differ.
constexpr Axes kAxes[] = {{{1, 0, 0}, 1, 0, 2}, {{0, 1, 0}, 0, 1, 2}, {{0, 0, 1}, 0, 2, 1}};

// Bullet copies these numbers into a wheel when it is added, so a change does not reach existing
// wheels. The travel is in hundredths of a unit: 50 lets a spring with a rest length of 0.6 vary
// between 0.1 and 1.1. Friction is not set here and keeps Bullet's default.
btRaycastVehicle::btVehicleTuning GetWheelTuning() {
    btRaycastVehicle::btVehicleTuning tuning;
    tuning.m_maxSuspensionTravelCm = 50;
    tuning.m_suspensionStiffness = 20;
    tuning.m_suspensionCompression = 4.4f;
    tuning.m_suspensionDamping = 2.3f;
    tuning.m_maxSuspensionForce = 6000;
    return tuning;
}

// Keeps the scale of the node.
void PlaceNode(world::ISpaceNode &node, const btTransform &pose) {
    // Leaves the node where it was if the simulation has run out of range, so that bad numbers do
    // not spread into the scene.
    if (!IsWithinLimits(pose)) return;
    world::Transform placement;
    placement.Set(ToWorld(pose.getOrigin()), ToWorld(pose.getBasis()), node.GetWorldScale());
    node.SetWorldTransform(placement);
}

} // namespace

// Code that finds the chassis in a Bullet result gets from its user pointer to the kind and the
// model. The data is a member, so the pointer stays valid as long as the body does.
BulletVehicle::BulletVehicle(world::IModel &model) : ModelPhysicsActor(model), userData_(ColKind::Chassis, &model) {
    chassis_.setUserPointer(&userData_);
}
// Defined here because destroying the unique_ptr in vehicle_ needs the complete RaycastVehicle,
// which is included above.
BulletVehicle::~BulletVehicle() = default;

// Returns null after logging if the configuration cannot be used, and the holder then releases the
// half-built vehicle. On success the caller takes over the reference.
BulletVehicle *BulletVehicle::Create(world::IModel &model, const utils::XmlDoc &element) {
    common::Held<BulletVehicle> made(new BulletVehicle(model));
    const float mass = xml::Float(element.FindChild("ChasisBodys"), "Mass", kDefaultMass);
    // Stays false once any number is bad. The remaining bodies then get no shape, and the vehicle
    // is refused below.
    bool areNumbersSound = IsWithinLimits(mass) && mass >= 0;
    xml::ForEachChild(element, "ChasisBodys", [&](const utils::XmlDoc &body) {
        const Vector3 size = xml::Vector3(body, "Size"), origin = xml::Vector3(body, "Origin");
        areNumbersSound &= AreWithinLimits(size, origin);
        std::unique_ptr<btConvexShape> shape =
            areNumbersSound ? MakeBodyShape(xml::String(body, "RBType"), size, model.GetResName().c_str()) : nullptr;
        // A body without a shape is left out. The vehicle can still be made if another body has
        // one.
        if (!shape) return;
        // Bullet's compound shape keeps only a raw pointer to the child, so shapes_ must own it
        // for as long as shape_ uses it. Pass the pointer on before the move, which empties the
        // variable.
        made->shape_.addChildShape(TranslationTo(Unconverted(origin)), shape.get());
        made->shapes_.push_back(std::move(shape));
    });
    if (!areNumbersSound || made->shapes_.empty()) {
        LogError(areNumbersSound ? "CreateVehicle() failed, no chasis body configuration in config file!"
                                 : "CreateVehicle() failed, invalid number in config file!");
        return nullptr;
    }
    btVector3 inertia;
    // Must follow the loop, because Bullet derives the inertia of a compound from the extent of
    // all its children. Both calls use the limited mass, so that mass and inertia fit together.
    made->shape_.calculateLocalInertia(LimitMass(mass), inertia);
    made->chassis_.setMassProps(LimitMass(mass), inertia);
    made->SetPhysicsActive(false);
    return made.release();
}

// --- Scene

void BulletVehicle::OnBind() { vehicle_ = std::make_unique<RaycastVehicle>(chassis_, GetWorld()); }

void BulletVehicle::OnUnbind() {
    // The wheels live inside the vehicle and end with it, so the list of their nodes must be
    // emptied too. After binding to another scene, wheels have to be added again.
    vehicle_.reset();
    wheelNodes_.clear();
}

bool BulletVehicle::IsAtShownPose(const world::ISpaceNode &node) const {
    // A vehicle that has never been shown counts as moved, so it starts from the pose of its node.
    if (!shownAt_) return false;
    for (int row = 0; row < 3; ++row)
        if ((node.GetWorldRotation().GetRow(row) - shownAt_->rotation.GetRow(row)).Length() > math3d::kTolerance)
            return false;
    // Allow for the rounding by a parent node, and by MoveWithScene.
    const float rounding = math3d::kTolerance + 1e-6f * shownAt_->position.Length();
    // The allowance grows with the distance from the origin, as the rounding of floats does. At
    // 10,000 units it is kTolerance plus 0.01.
    return (node.GetWorldPosition() - shownAt_->position).Length() <= rounding;
}

// The vehicle continues from where it was switched off, unless the model has been moved since.
void BulletVehicle::Activate() {
    const world::ISpaceNode &node = *model_.GetSpaceNode();
    const bool isContinuous = IsAtShownPose(node);
    // A vehicle that has been placed somewhere else must not carry on with its old speed.
    if (!isContinuous) vehicle_->ResetVelocities();
    if (AreWithinLimits(node.GetWorldRotation(), node.GetWorldPosition()))
        state_.pose = ToPhysics(ToRotation(node.GetWorldRotation()), node.GetWorldPosition());
    // Undoes the offset that SyncToModel added. A chassis at height 5 was shown at 6, and reading
    // the node gives 6, so 1 comes off again. Without this the vehicle would rise by 1 each time
    // it is switched off and on. A model that has been moved puts the chassis right at its node.
    if (isContinuous) state_.pose.getOrigin() -= btVector3(0, kModelAboveChassis, 0);
    // Comes before addRigidBody, so that Bullet enters the body into its search structure at the
    // new place.
    chassis_.setCenterOfMassTransform(state_.pose);
    GetWorld().addRigidBody(&chassis_);
    // Bullet would otherwise let a resting chassis fall asleep, and setting an engine force only
    // writes a number into a wheel, which does not wake the body.
    chassis_.forceActivationState(DISABLE_DEACTIVATION);
    // The wheels' transforms follow from that of the chassis, which has just changed, so they are
    // worked out again before they are shown. The false selects the pose of the body itself and
    // not an interpolated one.
    for (int i = 0; i < GetNumWheels(); ++i) vehicle_->updateWheelTransform(i, false);
    GetWorld().addAction(vehicle_.get());
    scene_->GetActors().Add(*this);
}

void BulletVehicle::Deactivate() {
    // Undoes Activate in reverse order. The vehicle and its wheels are kept, so they need not be
    // added again for the next Activate.
    scene_->GetActors().Remove(*this);
    GetWorld().removeAction(vehicle_.get());
    GetWorld().removeRigidBody(&chassis_);
}

void BulletVehicle::MoveWithScene(const Vector3 &offset) {
    ModelPhysicsActor::MoveWithScene(offset);
    const world::ISpaceNode *node = model_.GetSpaceNode();
    // Shifts the remembered pose along with the scene. Otherwise Activate would take the shift for
    // a move of the model, and reset the velocities.
    if (shownAt_ && node && node->GetScene()) shownAt_->position += offset;
    // These transforms are stored in world space and do not follow the chassis until they are next
    // updated.
    for (int i = 0; i < GetNumWheels(); ++i) vehicle_->m_wheelInfo[i].m_worldTransform.getOrigin() += ToPhysics(offset);
}

// --- Every frame (hot path)

void BulletVehicle::PostStepUpdate() {
    // With numbers out of range, the bounds and the shown poses stay as they were after the last
    // good step.
    if (!IsWithinLimits(chassis_.getWorldTransform())) return;
    btVector3 min, max;
    chassis_.getAabb(min, max);
    bounds_ = ToWorldBox(min, max);
    SyncToModel();
}

// Moves the model first, because the wheels may be attached to its node.
void BulletVehicle::SyncToModel() {
    RaycastVehicle *vehicle = WaitForVehicle();
    if (!vehicle) return;
    if (world::ISpaceNode *node = model_.GetSpaceNode()) {
        PlaceNode(*node,
                  btTransform(state_.pose.getBasis(), state_.pose.getOrigin() + btVector3(0, kModelAboveChassis, 0)));
        // Read back from the node and not copied from the physics pose, because PlaceNode may have
        // refused the pose and left the node in place. Either way this is what is really shown.
        shownAt_ = node->GetWorldTransform();
    }
    for (int i = 0; const WheelNode &wheel : wheelNodes_) {
        // Called for wheels without a node too, so that the index stays in step with the list.
        const btTransform &transform = vehicle->PlaceShownWheel(i++, GetWorld().GetTimeSinceSubstep());
        if (wheel.Get()) PlaceNode(*wheel.Get(), transform);
    }
}

// --- Wheels

RaycastVehicle *BulletVehicle::WaitForVehicle() const {
    // A step that is still running may be using the chassis and wheels, so wait for it before
    // reading or changing them. The result is null while no scene is bound.
    GetColSystem().WaitForStep();
    return vehicle_.get();
}

// Returns null without a message if there is no vehicle, and with a logged error if the index is
// bad. Use the pointer at once: adding a wheel may move the array that it points into.
btWheelInfo *BulletVehicle::WaitForWheel(int wheel, const char *operation) const {
    if (!WaitForVehicle()) return nullptr;
    if (wheel >= 0 && wheel < GetNumWheels()) return &vehicle_->m_wheelInfo[wheel];
    LogError("%s() error! invalid idx!", operation);
    return nullptr;
}

void BulletVehicle::SetCoordinate(const Vector3 &up) {
    if (!WaitForVehicle()) return;
    // The length of the vector does not matter, but its direction must be one of the three
    // positive axes. (0, 5, 0) becomes (0, 1, 0) and selects the indices 0, 1, 2, while (0, -1, 0)
    // is refused and leaves the axes as they are.
    const Axes *axes = std::ranges::find(kAxes, up.Normalized(), &Axes::up);
    if (axes == std::end(kAxes)) return LogError("SetCoordinate() error! invalid up axis vector!");
    vehicle_->setCoordinateSystem(axes->rightIndex, axes->upIndex, axes->forwardIndex);
}

bool BulletVehicle::AddWheel(world::ISpaceObject *object, const Vector3 &connectionPoint, const Wheel &wheel) {
    // The length of the ray is the sum of both, and the wheel's rotation is the distance divided by its radius.
    const bool isWheel = wheel.radius > 0 && wheel.restLength >= 0;
    // Refuses bad wheels before anything is added, so that the vehicle and the list of nodes
    // cannot get out of step.
    if (!WaitForVehicle() || !isWheel || !AreWithinLimits(connectionPoint, wheel.radius, wheel.restLength))
        return false;
    // The ray points down and the axle along negative x, both in the space of the chassis. These
    // directions are fixed and do not follow SetCoordinate.
    btWheelInfo &added = vehicle_->addWheel(Unconverted(connectionPoint), {0, -1, 0}, {-1, 0, 0}, wheel.restLength,
                                            wheel.radius, GetWheelTuning(), wheel.isFront);
    // Bullet only sets these in the first substep, but reads them before.
    added.m_clientInfo = added.m_raycastInfo.m_groundObject = nullptr;
    added.m_suspensionRelativeVelocity = 0;
    // Shows the wheel with its spring at rest until the first ray has measured the real length.
    added.m_raycastInfo.m_suspensionLength = wheel.restLength;
    added.m_skidInfo = 1;
    // Gives the new wheel a place in the world now, so that it can be shown before the next
    // substep.
    vehicle_->updateWheelTransform(GetNumWheels(), false);
    // Adds an entry even if there is no node, because SyncToModel matches nodes and wheels by
    // their position in the list.
    wheelNodes_.emplace_back(object ? object->GetSpaceNode() : nullptr);
    return true;
}

bool BulletVehicle::AddWheelAtBone(world::ISpaceObject *object, const char *boneName, const Wheel &wheel) {
    const world::IPhysicsBones *bones = model_.GetPhysicsBones();
    // Without bones or a name the index is -1, and the test below then returns before it uses the
    // bones.
    const int bone = bones && boneName ? bones->GetBoneIndex(boneName) : -1;
    return bone >= 0 &&
           AddWheel(object, bones->GetBoneMatrix(uint8_t(bone), world::BoundsSpace::Local).GetRow(3), wheel);
}

// Only stores the force, which Bullet reads in each later substep, so it keeps driving until it is
// replaced. A value beyond the limits is ignored and the old one stays.
void BulletVehicle::ApplyEngineForce(float force, int wheel) {
    if (btWheelInfo *info = WaitForWheel(wheel, "ApplyEngineForce"); info && IsWithinLimits(force))
        info->m_engineForce = force;
}

void BulletVehicle::SetBrake(float brake, int wheel) {
    if (btWheelInfo *info = WaitForWheel(wheel, "SetBrake"); info && IsWithinLimits(brake)) info->m_brake = brake;
}

// Scripts give degrees, but Bullet stores radians, so 90 becomes about 1.571.
void BulletVehicle::SetSteeringValue(float degrees, int wheel) {
    btWheelInfo *info = WaitForWheel(wheel, "SetSteeringValue");
    if (info && IsWithinLimits(degrees)) info->m_steering = degrees * math3d::kRadiansPerDegree;
}

float BulletVehicle::GetSteeringValue(int wheel) const {
    const btWheelInfo *info = WaitForWheel(wheel, "GetSteeringValue");
    return info ? info->m_steering : 0;
}

void BulletVehicle::SetPitchControl(float pitch) {
    if (WaitForVehicle() && IsWithinLimits(pitch)) vehicle_->setPitchControl(pitch);
}

void BulletVehicle::ResetSuspension() {
    if (WaitForVehicle()) vehicle_->resetSuspension();
}

// Gives 0 while no scine is bound, since there is no vehicle to ask then.
float BulletVehicle::GetCurrentSpeedKmHour() const { return WaitForVehicle() ? vehicle_->getCurrentSpeedKmHour() : 0; }

// Depends on the forward axis that SetCoordinate has chosen. It is a direction and not a position,
// so it is taken over without conversion to world coordinates. Without a bound scene it is the
// zero vector.
Vector3 BulletVehicle::GetForwardVector() const {
    return WaitForVehicle() ? Unconverted(vehicle_->getForwardVector()) : Vector3{};
}

} // namespace kivo::collision
