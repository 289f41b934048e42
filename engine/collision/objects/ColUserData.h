#pragma once

#include <BulletCollision/CollisionDispatch/btCollisionObject.h>

#include <cstdint>

namespace kivo::world {
class ISpaceObject;
}

namespace kivo::collision {

enum class ColKind : int32_t { Object = 0, Mesh = 1, RagdollPart = 4, Chassis = 5 };

// Every body's user pointer points to one of these. `kind` tells the class of the body.
struct ColUserData {
    // Starts with the system's default mask and group, and the next serial number. Thread-safe.
    explicit ColUserData(ColKind ownKind, const world::ISpaceObject *ownModel = nullptr);

    static const ColUserData *Of(const btCollisionObject &body) {
        return static_cast<const ColUserData *>(body.getUserPointer());
    }

    // Whether the body is a ColObject.
    bool IsObject() const { return kind == ColKind::Object || kind == ColKind::Mesh; }

    ColKind kind;
    uint16_t mask, group;             // for the filters of queries
    uint16_t serial;                  // counts up with each body
    const world::ISpaceObject *model; // whose ragdoll or vehicle the body belongs to, or null
};

} // namespace kivo::collision
