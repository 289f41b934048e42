#pragma once

#include <BulletCollision/CollisionDispatch/btCollisionWorld.h>

namespace kivo::collision {

// As btCollisionWorld::rayTestSingle, for a body that stands at the pose. It is exact for boxes, where Bullet only
// comes nearer step by step: on a large one it stops a hand above the surface, or finds none.
void TestRay(const btVector3 &from, const btVector3 &to, btCollisionObject &body, const btTransform &pose,
             btCollisionWorld::RayResultCallback &callback);

} // namespace kivo::collision
