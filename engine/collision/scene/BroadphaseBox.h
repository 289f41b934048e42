#pragma once

#include <BulletCollision/CollisionDispatch/btCollisionWorld.h>

namespace kivo::collision {

// The bodies whose boxes, as last refreshed, meet this one.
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

} // namespace kivo::collision
