#pragma once

#include <BulletCollision/CollisionDispatch/btCollisionWorld.h>

namespace kivo::collision {

// Like btCollisionWorld::rayTestSingle, for a body in this pose, but exact for boxes. Bullet only approximates these:
// on a large box it may report a hit visibly above the surface, or none.
void TestRay(const btVector3 &from, const btVector3 &to, btCollisionObject &body, const btTransform &pose,
             btCollisionWorld::RayResultCallback &callback);

} // namespace kivo::collision
