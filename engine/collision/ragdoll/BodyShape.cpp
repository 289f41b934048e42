#include "engine/collision/ragdoll/BodyShape.h"

#include "engine/collision/PhysicsSpace.h"
#include "engine/common/log/LogOnce.h"

#include <BulletCollision/CollisionShapes/btBoxShape.h>
#include <BulletCollision/CollisionShapes/btCapsuleShape.h>
#include <BulletCollision/CollisionShapes/btSphereShape.h>

#include <algorithm>

namespace kivo::collision {

std::unique_ptr<btConvexShape> MakeBodyShape(const std::string &type, const Vector3 &size, const char *file) {
    if (!IsWithinLimits(size) || std::min({size.x, size.y, size.z}) < 0) {
        common::LogErrorOnce(std::string("Invalid rigid body size! In ") + file);
        return nullptr;
    }
    if (type == "Sphere") return std::make_unique<btSphereShape>(size.x);
    if (type == "Box") return std::make_unique<btBoxShape>(Unconverted(size));
    if (type == "Capsule") return std::make_unique<btCapsuleShape>(size.x, size.y);
    common::LogErrorOnce("Invalid rigid body type " + type + "! In " + file);
    return nullptr;
}

} // namespace kivo::collision
