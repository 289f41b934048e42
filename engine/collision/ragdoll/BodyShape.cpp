#include "engine/collision/ragdoll/BodyShape.h"

#include "engine/collision/PhysicsSpace.h"
#include "engine/common/log/LogPrint.h"

#include <BulletCollision/CollisionShapes/btBoxShape.h>
#include <BulletCollision/CollisionShapes/btCapsuleShape.h>
#include <BulletCollision/CollisionShapes/btSphereShape.h>

namespace kivo::collision {

std::unique_ptr<btConvexShape> MakeBodyShape(const std::string &type, const Vector3 &size) {
    if (!IsWithinLimits(size) || std::min({size.x, size.y, size.z}) < 0) {
        common::LogError("Invalid rigid body size!");
        return nullptr;
    }
    if (type == "Sphere") return std::make_unique<btSphereShape>(size.x);
    if (type == "Box") return std::make_unique<btBoxShape>(Unconverted(size));
    if (type == "Capsule") return std::make_unique<btCapsuleShape>(size.x, size.y);
    common::LogError("Invalid rigid body type %s!", type.c_str());
    return nullptr;
}

} // namespace kivo::collision
