#pragma once

#include <BulletCollision/CollisionDispatch/btCollisionObject.h>

#include <cstdint>

namespace kivo::world {
class ISpaceObject;
}

namespace kivo::collision {

enum class ColKind : int32_t { Object = 0, Mesh = 1, RagdollPart = 4, Chassis = 5 };

// What a body's user pointer leads to; its kind tells the body's class.
struct ColUserData {
    // With the system's default mask and group, and the next serial. Any thread.
    explicit ColUserData(ColKind ownKind, const world::ISpaceObject *ownModel = nullptr);

    static const ColUserData *Of(const btCollisionObject &body) {
        return static_cast<const ColUserData *>(body.getUserPointer());
    }

    // Of the class ColObject.
    bool IsObject() const { return kind == ColKind::Object || kind == ColKind::Mesh; }

    ColKind kind;
    uint16_t mask, group;
    uint16_t serial;
    const world::ISpaceObject *model; // whose ragdoll or vehicle it is part of
};

} // namespace kivo::collision
