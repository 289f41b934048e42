#include "engine/collision/ragdoll/RagdollPart.h"

#include "engine/collision/objects/ColObject.h"
#include "engine/collision/ragdoll/BodyShape.h"

#include <BulletCollision/BroadphaseCollision/btDispatcher.h>
#include <BulletCollision/CollisionShapes/btConvexShape.h>
#include <BulletCollision/NarrowPhaseCollision/btPersistentManifold.h>

namespace kivo::collision {

namespace {

constexpr float kSleepingSpeed = 4, kSleepingSpin = 2.5f;
constexpr double kRestTime = 1000;
constexpr double kSupportTime = 250; // bodies that rest still bounce a little

} // namespace

RagdollPart::RagdollPart(Ragdoll &ragdoll, BodyRecord record, uint8_t bone)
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
    restStart_ = -1;
}

void RagdollPart::FindSupport(btDispatcher &dispatcher, double now) {
    const auto support = [now](const btCollisionObject &body, const btCollisionObject &other) {
        const RagdollPart *part = Of(body), *otherPart = part ? Of(other) : nullptr;
        if (!part || (otherPart && &otherPart->ragdoll_ == &part->ragdoll_)) return;
        if (btRigidBody::upcast(&other)->getLinearVelocity().length2() < kSleepingSpeed * kSleepingSpeed)
            const_cast<RagdollPart *>(part)->SetSupported(now);
    };
    for (const btPersistentManifold *contact :
         std::span(dispatcher.getInternalManifoldPointer(), size_t(dispatcher.getNumManifolds()))) {
        if (contact->getNumContacts() == 0) continue;
        support(*contact->getBody0(), *contact->getBody1());
        support(*contact->getBody1(), *contact->getBody0());
    }
}

bool RagdollPart::IsSupported(double now) const {
    return isStaticObject() || getGravity().isZero() || (supportedAt_ >= 0 && now - supportedAt_ < kSupportTime);
}

bool RagdollPart::IsDueToRest(double now, float distance) {
    const btVector3 &place = getWorldTransform().getOrigin();
    if (getActivationState() != ACTIVE_TAG || !IsSupported(now)) {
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
