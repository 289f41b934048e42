#include "engine/collision/scene/ColDebugDraw.h"

#include "engine/collision/PhysicsSpace.h"
#include "engine/common/log/LogPrint.h"
#include "engine/render/IRenderer.h"
#include "engine/render/geometry/IPrimitives.h"
#include "engine/render/material/ITechnique.h"

#include <BulletCollision/CollisionDispatch/btCollisionWorld.h>

namespace kivo::collision {

using common::g_interfaces;

namespace {

constexpr int kWarningLevel = -20;
constexpr size_t kLeastRoom = 1024;

} // namespace

ColDebugDraw::~ColDebugDraw() {
    if (batch_ && g_interfaces.renderer) g_interfaces.renderer->ReleasePrimitives(batch_);
}

void ColDebugDraw::Draw(btCollisionWorld &world) {
    lines_.clear();
    // Only for the moment: the physics thread would call a drawer that the world kept.
    world.setDebugDrawer(this);
    world.debugDrawWorld();
    world.setDebugDrawer(nullptr);
    if (lines_.empty() || !MakeRoom()) return;
    for (int index = 0; const Line &line : lines_) batch_->SetLine(index++, line.from, line.to, line.color);
    batch_->SetPrimitiveCount(int(lines_.size()));
    batch_->UnlockStreamVertices(0);
    batch_->Render();
}

bool ColDebugDraw::MakeRoom() {
    if (lines_.size() <= room_) return true;
    if (!batch_) {
        render::IRenderer &renderer = *g_interfaces.renderer;
        batch_ = renderer.CreatePrimitives(render::PrimitiveKind::LineList, render::MaskPosition | render::MaskColor);
        if (!batch_) return false;
        batch_->SetTechnique(
            renderer.GetSimpleTechnique(render::SimplePosition::World, render::SimpleColor::Vertex).get());
        Matrix identity;
        identity.SetIdentity();
        batch_->SetWorldMatrix(identity);
    }
    const size_t room = std::clamp(std::bit_ceil(lines_.size()), kLeastRoom, kMostLines);
    room_ = batch_->Create(int(room), -1) ? room : 0;
    return room_ != 0;
}

void ColDebugDraw::drawLine(const btVector3 &from, const btVector3 &to, const btVector3 &color) {
    if (lines_.size() >= kMostLines) return;
    const Vector3 start = ToWorld(from), way = ToWorld(to) - start;
    const float along = way.Dot(way) > 0 ? std::clamp((center - start).Dot(way) / way.Dot(way), 0.f, 1.f) : 0;
    if (!((start + way * along - center).Length() <= radius)) return;
    const auto byte = [](float share) { return uint32_t(share * 255); };
    lines_.push_back({start, ToWorld(to), 0xFF000000 | byte(color.x()) << 16 | byte(color.y()) << 8 | byte(color.z())});
}

void ColDebugDraw::reportErrorWarning(const char *text) { common::LogPrint(kWarningLevel, "%s", text); }

} // namespace kivo::collision
