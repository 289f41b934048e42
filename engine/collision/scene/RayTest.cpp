#include "engine/collision/scene/RayTest.h"

#include "engine/collision/PhysicsSpace.h"

#include <BulletCollision/CollisionShapes/btBoxShape.h>
#include <LinearMath/btAabbUtil2.h>

namespace kivo::collision {

void TestRay(const btVector3 &from, const btVector3 &to, btCollisionObject &body, const btTransform &pose,
             btCollisionWorld::RayResultCallback &callback) {
    const btCollisionShape *shape = body.getCollisionShape();
    if (shape->getShapeType() != BOX_SHAPE_PROXYTYPE)
        return btCollisionWorld::rayTestSingle(TranslationTo(from), TranslationTo(to), &body, shape, pose, callback);

    const btVector3 half = static_cast<const btBoxShape *>(shape)->getHalfExtentsWithMargin();
    btScalar fraction = callback.m_closestHitFraction;
    btVector3 inwards(0, 0, 0); // stays 0 if the ray starts inside the box, and so hits no side
    if (!btRayAabb(pose.invXform(from), pose.invXform(to), -half, half, fraction, inwards) || inwards.isZero() ||
        fraction >= callback.m_closestHitFraction)
        return;
    btCollisionWorld::LocalRayResult hit(&body, nullptr, pose.getBasis() * -inwards, fraction);
    callback.addSingleResult(hit, true);
}

} // namespace kivo::collision
