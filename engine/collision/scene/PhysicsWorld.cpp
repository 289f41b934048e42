#include "engine/collision/scene/PhysicsWorld.h"

#include "engine/collision/contacts/Rolling.h"
#include "engine/collision/objects/ColObject.h"
#include "engine/collision/ragdoll/Ragdoll.h"
#include "engine/collision/scene/BroadphaseBox.h"
#include "engine/collision/scene/RayTest.h"

#include <BulletCollision/NarrowPhaseCollision/btRaycastCallback.h>

namespace kivo::collision {

namespace {

constexpr float kShownDepth = 0.1f; // times the radius of a body: how deep it may be shown in others
// Both times the same radius. A body that moves by less than kMinMotion in a substep cannot pass through anything,
// unless it is already in it by kDeepPenetration.
constexpr float kMinMotion = 0.2f, kDeepPenetration = 0.3f;
constexpr btScalar kTunnelingMargin = 0.1f; // times the movement in a substep
constexpr unsigned kSubstepsPerSample = 15; // a quarter of a second

void Wake(btCollisionObject &object) { object.activate(); } // does nothing for static and kinematic bodies

bool Carries(const btCollisionObject &simulated, const btCollisionObject &other) {
    const ColUserData *data = ColUserData::Of(simulated);
    const ColObject *object = data && data->model ? ColObject::Of(other) : nullptr;
    return object && object->IsCarriedBy(*data->model);
}

// Returns the object's origin. For a mesh that can move, returns the center of its bounds, because its origin may be
// outside.
btVector3 GetMiddle(const btCollisionObject &object) {
    const btTransform &pose = object.getWorldTransform();
    const btCollisionShape &shape = *object.getCollisionShape();
    if (!shape.isConcave() || object.isStaticOrKinematicObject()) return pose.getOrigin();
    btVector3 min, max;
    shape.getAabb(pose, min, max);
    return (min + max) / 2;
}

// Whether the body must be kept from passing through walls. Not for vehicles, whose center may be outside of their
// shapes, and not for ragdolls that hang from something, which may be dragged around a post.
bool NeedsTunnelingCheck(const btRigidBody &body) {
    if (!body.isActive() || body.isStaticOrKinematicObject()) return false;
    const RagdollPart *part = RagdollPart::Of(body);
    return part ? !part->GetRagdoll().IsHanging() : ColObject::Of(body) != nullptr;
}

} // namespace

bool PhysicsWorldParts::Dispatcher::needsCollision(const btCollisionObject *a, const btCollisionObject *b) {
    return btCollisionDispatcher::needsCollision(a, b) && !Carries(*a, *b) && !Carries(*b, *a);
}

bool PhysicsWorldParts::PairFilter::needBroadphaseCollision(btBroadphaseProxy *a, btBroadphaseProxy *b) const {
    if (!(a->m_collisionFilterGroup & b->m_collisionFilterMask) ||
        !(b->m_collisionFilterGroup & a->m_collisionFilterMask))
        return false;
    const auto partOf = [](const btBroadphaseProxy *proxy) {
        return RagdollPart::Of(*static_cast<const btCollisionObject *>(proxy->m_clientObject));
    };
    const RagdollPart *one = partOf(a), *other = one ? partOf(b) : nullptr;
    return !other || &one->GetRagdoll() == &other->GetRagdoll();
}

PhysicsWorld::PhysicsWorld(btCollisionConfiguration &configuration)
    : PhysicsWorldParts(configuration), btDiscreteDynamicsWorld(&dispatcher, &broadphase, &solver, &configuration) {
    setLatencyMotionStateInterpolation(false);
    getDispatchInfo().m_allowedCcdPenetration = 0; // an absolute distance; the default would let small bodies through
}

void PhysicsWorld::WakeAround(btRigidBody &body) {
    Wake(body);
    btVector3 min, max;
    body.getAabb(min, max);
    const btVector3 reach = btVector3(1, 1, 1) * gContactBreakingThreshold;
    ForEachInBox(*this, min - reach, max + reach, [&](btCollisionObject &object) {
        if (!Carries(object, body)) Wake(object); // otherwise objects that follow a ragdoll would keep it awake
    });
}

void PhysicsWorld::OnPlaced(btRigidBody &body) {
    updateSingleAabb(&body);
    WakeAround(body);
}

void PhysicsWorld::ExtendBoundsToShownPoses() {
    if (std::exchange(areBoundsExtended_, true)) return;
    for (int i = 0; i < m_nonStaticRigidBodies.size(); ++i) {
        btRigidBody &body = *m_nonStaticRigidBodies[i];
        const ColObject *object = body.isActive() && !body.isKinematicObject() ? ColObject::Of(body) : nullptr;
        if (!object) continue;
        btVector3 min, max, shownMin, shownMax;
        body.getAabb(min, max);
        body.getCollisionShape()->getAabb(object->GetShownPose(), shownMin, shownMax);
        min.setMin(shownMin);
        max.setMax(shownMax);
        getBroadphase()->setAabb(body.getBroadphaseHandle(), min, max, getDispatcher());
    }
}

int PhysicsWorld::stepSimulation(btScalar seconds, int maxSubsteps, btScalar substep) {
    areBoundsExtended_ = false;
    kinematicTime_ = std::min(kinematicTime_ + seconds, btScalar(maxSubsteps + 1) * substep); // a long frame is cut
    return btDiscreteDynamicsWorld::stepSimulation(seconds, maxSubsteps, substep);
}

// Replaces Bullet's version, which uses the time of the substeps. That may be longer or shorter than the time of the
// frames in which the bodies were moved.
void PhysicsWorld::saveKinematicState(btScalar simulated) {
    const btScalar seconds = std::max(std::exchange(kinematicTime_, 0.f), simulated / 2); // however short a frame is
    movingKinematics_.clear();
    for (int i = 0; i < getNumCollisionObjects(); ++i) {
        btCollisionObject &object = *getCollisionObjectArray()[i];
        ColObject *held = object.isKinematicObject() ? ColObject::Of(object) : nullptr;
        if (!held) continue;
        held->BeginMotion(seconds);
        if (held->isActive()) movingKinematics_.push_back(held);
    }
    kinematicDuration_ = kinematicTimeLeft_ = simulated;
    for (ColObject *kinematic : movingKinematics_) kinematic->InterpolateMotion(0);
}

void PhysicsWorld::internalSingleStepSimulation(btScalar seconds) {
    places_.clear();
    for (int i = 0; i < getNumCollisionObjects(); ++i) places_.push_back(GetMiddle(*getCollisionObjectArray()[i]));
    btDiscreteDynamicsWorld::internalSingleStepSimulation(seconds);

    const auto getFrom = [&](const btRigidBody &body) { return places_[size_t(body.getWorldArrayIndex())]; };
    for (int i = 0; i < m_nonStaticRigidBodies.size(); ++i) {
        btRigidBody &body = *m_nonStaticRigidBodies[i];
        const btScalar minMotion = kMinMotion * body.getCcdMotionThreshold();
        if (GetMiddle(body).distance2(getFrom(body)) > minMotion * minMotion) PreventTunneling(body, getFrom(body));
    }
    // In a heap, others may press a body through a wall slowly. So check all bodies that are already deep in something.
    for (const btPersistentManifold *contact :
         std::span(getDispatcher()->getInternalManifoldPointer(), size_t(getDispatcher()->getNumManifolds())))
        for (const btCollisionObject *object : {contact->getBody0(), contact->getBody1()}) {
            btRigidBody &body = *const_cast<btRigidBody *>(btRigidBody::upcast(object));
            if (!NeedsTunnelingCheck(body)) continue;
            const btScalar deep = -kDeepPenetration * body.getCcdMotionThreshold();
            bool isDeep = false;
            for (int i = 0; i < contact->getNumContacts(); ++i)
                isDeep |= contact->getContactPoint(i).getDistance() < deep;
            if (isDeep) PreventTunneling(body, getFrom(body));
        }
}

// Contacts that were found in advance stop fast bodies. Bullet's own continuous detection is off, because it would also
// stop a body where others are that fly ahead of it at the same speed.
void PhysicsWorld::integrateTransforms(btScalar seconds) {
    SlowRolling(*getDispatcher());
    getDispatchInfo().m_useContinuous = false;
    btDiscreteDynamicsWorld::integrateTransforms(seconds);
    getDispatchInfo().m_useContinuous = true;
    kinematicTimeLeft_ -= seconds;
    for (ColObject *kinematic : movingKinematics_) {
        kinematic->InterpolateMotion(kinematicTimeLeft_ < seconds / 2 ? 1
                                                                      : 1 - kinematicTimeLeft_ / kinematicDuration_);
        updateSingleAabb(kinematic);
    }
}

// Contacts push a body out on the side where its center is. So the center must never pass through something static,
// however thin the body is and whatever pushes it. A body that is already inside, as of a lift or of a door that has
// closed, can get out.
void PhysicsWorld::PreventTunneling(btRigidBody &body, const btVector3 &from) {
    const btVector3 to = GetMiddle(body);
    if (from == to || !NeedsTunnelingCheck(body)) return;
    // If the center stopped just in the surface, it would be through in the next step, so look a little further. Bodies
    // with contacts are not affected, because their center is further out.
    btScalar margin = kTunnelingMargin;
    if (const btScalar radius = body.getCcdMotionThreshold(); radius > 0)
        margin = std::min(margin, kMinMotion * radius / from.distance(to));
    const btVector3 beyond = to + (to - from) * margin;
    btCollisionWorld::ClosestRayResultCallback wall(from, beyond);
    wall.m_flags |= btTriangleRaycastCallback::kF_FilterBackfaces;
    ForEachAlongSweep(*this, from, beyond, {0, 0, 0}, {0, 0, 0}, [&](btCollisionObject &other) {
        if (other.isStaticObject() && !other.isKinematicObject() && MayTouch(body, *other.getBroadphaseHandle()))
            TestRay(from, beyond, other, other.getWorldTransform(), wall);
    });
    if (!wall.hasHit()) return;
    const btTransform &pose = body.getWorldTransform();
    body.setCenterOfMassTransform(btTransform(pose.getBasis(), pose.getOrigin() + (from - to)));
    const btVector3 normal = wall.m_hitNormalWorld.normalized(), &velocity = body.getLinearVelocity();
    body.setLinearVelocity(velocity - normal * std::min<btScalar>(normal.dot(velocity), 0));
}

bool PhysicsWorld::MayTouch(const btRigidBody &body, btBroadphaseProxy &other) {
    const auto *object = static_cast<const btCollisionObject *>(other.m_clientObject);
    return object != &body && object->hasContactResponse() &&
           getPairCache()->needsBroadphaseCollision(const_cast<btRigidBody &>(body).getBroadphaseHandle(), &other) &&
           getDispatcher()->needsCollision(&body, object);
}

// Bodies are shown extrapolated from their last substep. Limits this, or they would be seen inside of what stops them
// in the next substep.
void PhysicsWorld::synchronizeMotionStates() {
    for (int i = 0; i < m_nonStaticRigidBodies.size(); ++i) {
        btRigidBody &body = *m_nonStaticRigidBodies[i];
        const btScalar depth = kShownDepth * body.getCcdMotionThreshold();
        if (depth == 0 || !body.isActive() || body.isStaticOrKinematicObject()) continue;
        const btVector3 motion = body.getInterpolationLinearVelocity() * m_localTime;
        body.setHitFraction(motion.length2() > depth * depth ? GetFreeFraction(body, motion, depth) : 1);
    }
    btDiscreteDynamicsWorld::synchronizeMotionStates();
}

// Returns the share of `motion` that the largest ball inside the body can move freely.
btScalar PhysicsWorld::GetFreeFraction(const btRigidBody &body, const btVector3 &motion, btScalar depth) {
    struct Callback final : btCollisionWorld::ConvexResultCallback {
        Callback(PhysicsWorld &ownWorld, const btRigidBody &ownBody, const btVector3 &ownMotion, btScalar ownDepth)
            : world(ownWorld), body(ownBody), motion(ownMotion), depth(ownDepth) {}
        bool needsCollision(btBroadphaseProxy *proxy) const override { return world.MayTouch(body, *proxy); }
        btScalar addSingleResult(btCollisionWorld::LocalConvexResult &hit, bool isNormalInWorld) override {
            const btCollisionObject &other = *hit.m_hitCollisionObject;
            const btVector3 normal =
                isNormalInWorld ? hit.m_hitNormalLocal : other.getWorldTransform().getBasis() * hit.m_hitNormalLocal;
            const btVector3 otherMotion = other.getInterpolationLinearVelocity() * world.GetTimeSinceSubstep();
            const btScalar approach = normal.dot(otherMotion - motion);
            if (approach > depth) share = std::min(share, hit.m_hitFraction * -normal.dot(motion) / approach);
            return 1; // continue, because the nearest body may fly ahead
        }
        PhysicsWorld &world;
        const btRigidBody &body;
        const btVector3 motion;
        const btScalar depth;
        btScalar share = 1;
    } callback(*this, body, motion, depth);
    const btSphereShape ball(body.getCcdMotionThreshold());
    const btVector3 &position = body.getInterpolationWorldTransform().getOrigin();
    convexSweepTest(&ball, TranslationTo(position), TranslationTo(position + motion), callback);
    return std::max<btScalar>(callback.share, 0);
}

void PhysicsWorld::MoveAll(const btVector3 &offset) {
    for (int i = 0; i < getNumCollisionObjects(); ++i) {
        btCollisionObject &object = *getCollisionObjectArray()[i];
        object.getWorldTransform().getOrigin() += offset;
        object.getInterpolationWorldTransform().getOrigin() += offset;
        btRigidBody *body = btRigidBody::upcast(&object);
        btMotionState *shown = body ? body->getMotionState() : nullptr;
        if (!shown) continue;
        btTransform pose;
        shown->getWorldTransform(pose);
        pose.getOrigin() += offset;
        shown->setWorldTransform(pose);
    }
    updateAabbs();
    areBoundsExtended_ = false;
}

void PhysicsWorld::addRigidBody(btRigidBody *body) {
    btDiscreteDynamicsWorld::addRigidBody(body);
    if (RagdollPart *part = RagdollPart::Of(*body)) part->TakeGravity(getGravity());
    WakeAround(*body);
}

void PhysicsWorld::removeRigidBody(btRigidBody *body) {
    WakeAround(*body);
    btDiscreteDynamicsWorld::removeRigidBody(body);
    // Bullet would keep the contacts that it has predicted for this body until the next substep.
    for (int i = m_predictiveManifolds.size(); i-- > 0;) {
        btPersistentManifold *contact = m_predictiveManifolds[i];
        if (contact->getBody0() != body && contact->getBody1() != body) continue;
        getDispatcher()->releaseManifold(contact);
        m_predictiveManifolds.removeAtIndex(i);
    }
}

// The base class only updates bodies that are awake.
void PhysicsWorld::setGravity(const btVector3 &gravity) {
    if (gravity == getGravity()) return;
    for (int i = 0; i < getNumCollisionObjects(); ++i) Wake(*getCollisionObjectArray()[i]);
    btDiscreteDynamicsWorld::setGravity(gravity);
    ForEachPart([&](RagdollPart &part) { part.TakeGravity(gravity); });
}

void PhysicsWorld::ForEachPart(auto visit) {
    for (int i = 0; i < m_nonStaticRigidBodies.size(); ++i)
        if (RagdollPart *part = RagdollPart::Of(*m_nonStaticRigidBodies[i])) visit(*part);
}

void PhysicsWorld::updateActivationState(btScalar seconds) {
    btDiscreteDynamicsWorld::updateActivationState(seconds);
    const bool isSampled = ++substeps_ % kSubstepsPerSample == 0;
    ForEachPart([&](RagdollPart &part) { part.CheckRest(isSampled); });
}

} // namespace kivo::collision
