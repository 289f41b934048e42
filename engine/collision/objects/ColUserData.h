#pragma once

#include <BulletCollision/CollisionDispatch/btCollisionObject.h>

#include <cstdint>

namespace kivo::collision {

enum class ColKind : int32_t { Object = 0, Mesh = 1, RagdollPart = 4 };

// What a body's user pointer leads to; its kind tells the body's class. A vehicle's chassis has none.
struct ColUserData {
    // With the system's default mask and group, and the next serial. Any thread.
    explicit ColUserData(ColKind ownKind);

    static const ColUserData *Of(const btCollisionObject &body) {
        return static_cast<const ColUserData *>(body.getUserPointer());
    }

    ColKind kind;
    uint16_t mask, group;
    uint16_t serial;
};

} // namespace kivo::collision
