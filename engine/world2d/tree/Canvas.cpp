// A canvas's view and its frames.
#include "engine/world2d/tree/Canvas.h"

#include "engine/common/FrameTimeControl.h"
#include "engine/render/IRenderer.h"
#include "engine/world2d/World2D.h"
#include "engine/world2d/draw/RenderQueue2D.h"
#include "engine/world2d/tree/SpaceObject2D.h"

#include <cmath>

namespace kivo::world2d {

using math3d::Vector2;

// While the world is not open, the size is 1 by 1, so that the conversions below do not divide by
// zero then.
static Vector2 GetWindowSize() {
    int32_t width = 1, height = 1;
    if (World2D::Instance().IsOpen()) common::g_interfaces.renderer->GetViewportSize(width, height);
    return {float(width), float(height)};
}

Canvas::Canvas() : center_(GetWindowSize() * 0.5f), size_(GetWindowSize()), queue_(std::make_unique<RenderQueue2D>()) {}

Canvas::~Canvas() = default;

void Canvas::Release() {
    Shutdown();
    World2D::Instance().RemoveCanvas(*this);
}

// There is no way back: AddObject refuses everything once the flag is set, and Draw returns early.
void Canvas::Shutdown() {
    Clear();
    queue_->Shutdown();
    isShutDown_ = true;
}

// With a window of 800 by 600 and a view of 400 by 300 around (0, 0), the pixel (800, 0) becomes
// (400, 0) - (200, 150) = (200, -150).
Vector2 Canvas::ClientToWorld(float x, float y) const {
    const Vector2 window = GetWindowSize();
    return Vector2{x / window.x * size_.x, y / window.y * size_.y} + center_ - size_ * 0.5f;
}

Vector2 Canvas::WorldToClient(float x, float y) const {
    const Vector2 window = GetWindowSize(), inView = Vector2{x, y} - (center_ - size_ * 0.5f);
    return {inView.x / size_.x * window.x, inView.y / size_.y * window.y};
}

// Both loops use indices, because removing an object empties their lists.

void Canvas::Update() {
    if (!isActive_) return;
    RebuildDrawList();
    const double frameTime = FrameTimeControl::GetFrameTime();
    for (size_t i = 0; i < updateList_.size(); ++i) updateList_[i]->Update(frameTime);
}

void Canvas::Draw() {
    if (!isActive_ || !isVisible_ || isShutDown_) return;
    // A size that is zero, infinite or NaN would spoil the projection. The sum is a short test of
    // both coordinates, as one that is not finite makes the sum so too.
    if (!std::isnormal(size_.x) || !std::isnormal(size_.y) || !std::isfinite(center_.x + center_.y)) return;
    RebuildDrawList();
    queue_->Begin({center_, size_, isGui_, command_});
    for (size_t i = 0; i < drawList_.size(); ++i) drawList_[i]->Render(*queue_);
    queue_->Flush();
}

} // namespace kivo::world2d
