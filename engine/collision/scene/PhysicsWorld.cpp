#include "engine/collision/scene/PhysicsWorld.h"

#include "engine/collision/ragdoll/Ragdoll.h"
#include "engine/collision/scene/BroadphaseBox.h"

namespace kivo::collision {

namespace {

void Wake(btCollisionObject &object) {
    const RagdollPart *part = RagdollPart::Of(object);
    if (part && part->IsFrozen())
        part->GetRagdoll().Wake();
    else
        object.activate(); // nothing that stands still by itself
}

} // namespace

bool PhysicsWorldParts::Dispatcher::needsCollision(const btCollisionObject *a, const btCollisionObject *b) {
    if (!btCollisionDispatcher::needsCollision(a, b)) return false;
    const RagdollPart *one = RagdollPart::Of(*a), *other = one ? RagdollPart::Of(*b) : nullptr;
    return !other || &one->GetRagdoll() == &other->GetRagdoll();
}

PhysicsWorld::PhysicsWorld(btCollisionConfiguration &configuration)
    : PhysicsWorldParts(configuration), btDiscreteDynamicsWorld(&dispatcher, &broadphase, &solver, &configuration) {
    setLatencyMotionStateInterpolation(false);
}

void PhysicsWorld::WakeAround(btRigidBody &body) {
    Wake(body);
    btVector3 min, max;
    body.getAabb(min, max);
    const btVector3 reach = btVector3(1, 1, 1) * gContactBreakingThreshold;
    ForEachInBox(*this, min - reach, max + reach, Wake);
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
}

void PhysicsWorld::addRigidBody(btRigidBody *body) {
    btDiscreteDynamicsWorld::addRigidBody(body);
    WakeAround(*body);
}

void PhysicsWorld::removeRigidBody(btRigidBody *body) {
    WakeAround(*body);
    btDiscreteDynamicsWorld::removeRigidBody(body);
}

// The base tells it only to those that are awake.
void PhysicsWorld::setGravity(const btVector3 &gravity) {
    if (gravity == getGravity()) return;
    for (int i = 0; i < getNumCollisionObjects(); ++i) Wake(*getCollisionObjectArray()[i]);
    btDiscreteDynamicsWorld::setGravity(gravity);
}

} // namespace kivo::collision
