#include "engine/collision/scene/ColDebugDraw.h"

#include "engine/collision/PhysicsSpace.h"
#include "engine/common/log/LogPrint.h"

#include <BulletCollision/CollisionDispatch/btCollisionWorld.h>

namespace kivo::collision {

constexpr int kWarningLevel = -20;

void ColDebugDraw::Draw(btCollisionWorld &world) {
    // Set the drawer only while drawing. If the world kept it, the physics thread would call it, too.
    world.setDebugDrawer(this);
    world.debugDrawWorld();
    world.setDebugDrawer(nullptr);
    lines_.Draw();
}

void ColDebugDraw::drawLine(const btVector3 &from, const btVector3 &to, const btVector3 &color) {
    if (lines_.GetRoom() == 0) return;
    const Vector3 start = ToWorld(from), displacement = ToWorld(to) - start;
    const float along = displacement.Dot(displacement) > 0
                            ? std::clamp((center - start).Dot(displacement) / displacement.Dot(displacement), 0.f, 1.f)
                            : 0;
    if ((start + displacement * along - center).Length() <= radius)
        lines_.Add(start, ToWorld(to), {color.x(), color.y(), color.z(), 1});
}

void ColDebugDraw::reportErrorWarning(const char *text) { common::LogPrint(kWarningLevel, "%s", text); }

} // namespace kivo::collision
