#pragma once

#include <BulletCollision/CollisionShapes/btConvexShape.h>
#include <BulletDynamics/Dynamics/btRigidBody.h>

namespace kivo::collision {

// Contacts are looked for once in a substep, so what flies by more than its own size would pass a thin wall unseen.
// From there on Bullet feels ahead, with a ball that is smaller than the body: a full one would stumble over the ground
// that the body slides on.
inline void StopAtThinWalls(btRigidBody &body, const btConvexShape &shape) {
    btVector3 min, max;
    shape.getAabb(btTransform::getIdentity(), min, max);
    const btVector3 half = (max - min) / 2;
    const btScalar inside = half[half.minAxis()];
    body.setCcdMotionThreshold(inside);
    body.setCcdSweptSphereRadius(inside / 2);
}

} // namespace kivo::collision
