#pragma once

#include <BulletCollision/CollisionShapes/btConvexShape.h>
#include <BulletDynamics/Dynamics/btRigidBody.h>

namespace kivo::collision {

// Contacts are searched once per substep, so a body that moves by more than its own size could pass through a thin
// wall. Above that speed, Bullet sweeps a ball ahead of the body. The ball is smaller than the body: otherwise it would
// get caught on the ground that the body slides on.
inline void EnableContinuousCollision(btRigidBody &body, const btConvexShape &shape) {
    btVector3 min, max;
    shape.getAabb(btTransform::getIdentity(), min, max);
    const btVector3 half = (max - min) / 2;
    const btScalar inside = half[half.minAxis()];
    body.setCcdMotionThreshold(inside);
    body.setCcdSweptSphereRadius(inside / 2);
}

} // namespace kivo::collision
