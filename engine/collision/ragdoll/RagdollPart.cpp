#include "engine/collision/ragdoll/RagdollPart.h"

#include "engine/collision/objects/ColObject.h"
#include "engine/collision/ragdoll/BodyShape.h"

#include <BulletCollision/CollisionShapes/btConvexShape.h>

namespace kivo::collision {

namespace {

constexpr float kSleepingSpeed = 4, kSleepingSpin = 2.5f;
constexpr double kRestTime = 1000;

} // namespace

RagdollPart::RagdollPart(const Ragdoll &ragdoll, BodyRecord record, uint8_t bone)
    : btRigidBody(0, nullptr, nullptr), ragdoll_(ragdoll), bone_(bone), record_(std::move(record)) {
    setUserPointer(&userData_);
    setMotionState(&state_);
    setFriction(record_.friction);
    setRestitution(record_.restitution);
    setDamping(record_.damping.x, record_.damping.y);
    setSleepingThresholds(kSleepingSpeed, kSleepingSpin);
}

RagdollPart::~RagdollPart() = default;

bool RagdollPart::Resize(float scale) {
    std::unique_ptr<btConvexShape> shape = MakeBodyShape(record_.type, record_.size * scale);
    if (!shape) return false;
    shape_ = std::move(shape);
    setCollisionShape(shape_.get());
    const float mass = LimitMass(record_.mass);
    btVector3 inertia;
    shape_->calculateLocalInertia(mass, inertia);
    setMassProps(mass, inertia);
    offset_ = ToPhysics(ToRotation(record_.rotation), record_.position * scale);
    inverseOffset_ = offset_.inverse();
    return true;
}

bool RagdollPart::PlaceOn(const Matrix &frame) {
    if (!IsSound(frame)) return false;
    Vector3 scale;
    const btTransform pose = ToPhysics(frame, &scale) * offset_;
    if (!IsSound(pose)) return false;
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
    restStart_ = -1;
}

bool RagdollPart::IsDueToRest(double now, float distance) {
    const btVector3 &place = getWorldTransform().getOrigin();
    if (getActivationState() != ACTIVE_TAG) {
        restStart_ = -1;
    } else if (restStart_ < 0 || place.distance2(restAnchor_) > distance * distance) {
        restStart_ = now;
        restAnchor_ = place;
    } else if (now - restStart_ > kRestTime) {
        restStart_ = -1;
        return true;
    }
    return false;
}

} // namespace kivo::collision
