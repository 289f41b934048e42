#include "engine/collision/ragdoll/RagdollPart.h"

#include "engine/collision/objects/ColObject.h"
#include "engine/collision/objects/FastBodies.h"
#include "engine/collision/ragdoll/BodyShape.h"
#include "engine/collision/ragdoll/Ragdoll.h"

namespace kivo::collision {

namespace {

constexpr float kRestTime = 1; // seconds
// A part is at rest if it moves by less than this in that time, relative to its radius. Lying parts tremble for a long
// time. Hanging parts are slow twice in each swing, at the highest points, so their limit is smaller.
constexpr float kLooseTravel = 0.3f, kHeldTravel = 0.02f;

} // namespace

RagdollPart::RagdollPart(Ragdoll &ragdoll, BodyRecord record, uint8_t bone)
    : btRigidBody(0, nullptr, nullptr), userData_(ColKind::RagdollPart, &ragdoll.GetModel()), ragdoll_(ragdoll),
      bone_(bone), record_(std::move(record)) {
    setUserPointer(&userData_);
    setMotionState(&state_);
    setFriction(record_.friction);
    setRestitution(record_.restitution);
    setDamping(record_.damping.x, record_.damping.y);
    setSleepingThresholds(BT_LARGE_FLOAT, BT_LARGE_FLOAT); // so that Bullet only measures the time
}

RagdollPart::~RagdollPart() = default;

bool RagdollPart::Resize(float scale) {
    std::unique_ptr<btConvexShape> shape =
        MakeBodyShape(record_.type, record_.size * scale, ragdoll_.GetModel().GetResName().c_str());
    if (!shape) return false;
    shape_ = std::move(shape);
    setCollisionShape(shape_.get());
    btVector3 center, low;
    shape_->getBoundingSphere(center, radius_);
    shape_->getAabb(btTransform::getIdentity(), low, half_);
    EnableContinuousCollision(*this, *shape_);
    const float mass = LimitMass(record_.mass);
    btVector3 inertia;
    shape_->calculateLocalInertia(mass, inertia);
    setMassProps(mass, inertia);
    offset_ = ToPhysics(ToRotation(record_.rotation), record_.position * scale);
    inverseOffset_ = offset_.inverse();
    return true;
}

bool RagdollPart::PlaceOn(const Matrix &frame) {
    if (!IsWithinLimits(frame)) return false;
    Vector3 scale;
    const btTransform pose = ToPhysics(frame, &scale) * offset_;
    if (!IsWithinLimits(pose)) return false;
    frameScale_ = scale;
    Place(pose);
    return true;
}

void RagdollPart::Place(const btTransform &pose) {
    state_.pose = pose;
    setCenterOfMassTransform(pose);
}

void RagdollPart::Wake() {
    if (isStaticObject()) return;
    forceActivationState(ACTIVE_TAG);
    setDeactivationTime(0);
}

void RagdollPart::TakeGravity(const btVector3 &gravity) { setGravity(gravity * ragdoll_.GetGravityScale()); }

void RagdollPart::CheckRest(bool isSampled) {
    if (getActivationState() == ISLAND_SLEEPING) return;
    if (isSampled) {
        const btTransform &pose = getWorldTransform();
        // Squared movement of the center, and of the surface due to rotation.
        float travel = pose.getOrigin().distance2(restPose_.getOrigin());
        for (int i = 0; i < 3; ++i)
            travel += (half_[i] * (pose.getBasis().getColumn(i) - restPose_.getBasis().getColumn(i))).length2();
        const float limit = radius_ * (ragdoll_.IsHanging() ? kHeldTravel : kLooseTravel);
        if (travel > limit * limit) {
            restPose_ = pose;
            setDeactivationTime(0);
        }
    }
    setActivationState(getDeactivationTime() > kRestTime ? WANTS_DEACTIVATION : ACTIVE_TAG);
}

} // namespace kivo::collision
