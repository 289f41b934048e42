#pragma once

#include <BulletCollision/CollisionDispatch/btCollisionWorld.h>

namespace kivo::collision {

// Calls `visit` for each body whose bounding box, as last refreshed, overlaps this one.
template <class Visit>
void ForEachInBox(btCollisionWorld &world, const btVector3 &min, const btVector3 &max, Visit visit) {
    struct Callback final : btBroadphaseAabbCallback {
        explicit Callback(Visit &ownVisit) : visit(ownVisit) {}
        bool process(const btBroadphaseProxy *proxy) override {
            visit(*static_cast<btCollisionObject *>(proxy->m_clientObject));
            return true;
        }
        Visit &visit;
    } callback(visit);
    world.getBroadphase()->aabbTest(min, max, callback);
}

// Calls `visit` for each body whose bounding box, as last refreshed, a shape may touch on its way. `min` and `max`
// are the bounds of the shape, relative to its origin.
template <class Visit>
void ForEachAlongSweep(btCollisionWorld &world, const btVector3 &from, const btVector3 &to, const btVector3 &min,
                       const btVector3 &max, Visit visit) {
    struct Callback final : btBroadphaseRayCallback {
        Callback(const btVector3 &motion, Visit &ownVisit) : visit(ownVisit) {
            const btVector3 direction = motion.fuzzyZero() ? btVector3(0, 0, 0) : motion.normalized();
            for (int i = 0; i < 3; ++i) {
                m_rayDirectionInverse[i] = direction[i] == 0 ? btScalar(BT_LARGE_FLOAT) : 1 / direction[i];
                m_signs[i] = m_rayDirectionInverse[i] < 0;
            }
            m_lambda_max = direction.dot(motion);
        }
        bool process(const btBroadphaseProxy *proxy) override {
            visit(*static_cast<btCollisionObject *>(proxy->m_clientObject));
            return true;
        }
        Visit &visit;
    } callback(to - from, visit);
    world.getBroadphase()->rayTest(from, to, callback, min, max);
}

} // namespace kivo::collision
