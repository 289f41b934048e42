#include "engine/world/shapes/Gizmos.h"

#include "engine/math3d/Angles.h"
#include "engine/math3d/Line.h"
#include "engine/render/target/IRenderTarget.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/shapes/SpaceLines.h"

#include <cmath>
#include <limits>

namespace kivo::world {

using math3d::Matrix;
using math3d::Vector2;
using math3d::Vector3;

namespace {

constexpr float kPixelsPerScale = 25;
constexpr float kReach = 6; // pixels, from the pointer to a line that it catches

// Its parts are the three axes, counted from 1, and have a third of the vertices each. The lines are of the size 1;
// their node scales them.
class AxisHandle : public HandleBase {
public:
    void Init(IScene &scene) override;
    void Update(float viewportHeight) override;
    bool SnapTest(const Vector2 &pointer) override;
    void DoDragging(const Vector2 &pointer, Matrix &change) override;

protected:
    virtual void Build(ISpaceLines &lines) = 0;
    // What pulling an axis changes, in the world. `change` is the identity.
    virtual void Pull(const Vector2 &pointer, const Vector3 &axis, Matrix &change) = 0;

    // How far the pointer has come since the drag began, along a line of the world.
    float GetWay(const Vector2 &pointer, const Vector3 &from, const Vector3 &direction) const;
    Vector3 GetOrigin() const { return startMatrix_.GetRow(3); }
    float GetSize() const { return startMatrix_.GetRow(0).Length(); }

    Vector3 caught_; // where the pointer has hit a line

private:
    int32_t GetPart(int32_t vertex) const { return 1 + vertex / (lines_->GetVertexCount() / 3); }
    void Paint();
};

void AxisHandle::Init(IScene &scene) {
    HandleBase::Init(scene);
    Build(*lines_);
    lines_->SetTopMost(true);
    lines_->SetVisible(false);
    Paint();
}

void AxisHandle::Paint() {
    for (int32_t vertex = 0; vertex < lines_->GetVertexCount(); ++vertex) {
        const int32_t part = GetPart(vertex);
        lines_->SetVertexColor(vertex, axisColors_[part == hoverAxis_ ? 3 : size_t(part - 1)]);
    }
}

// As large on the screen at any distance.
void AxisHandle::Update(float viewportHeight) {
    const ICamera *camera = scene_->GetActiveCamera();
    if (!camera) return;
    Vector3 seen;
    camera->WorldToCamera(GetNode()->GetWorldPosition(), seen);
    const float height = 2 * (camera->IsOrtho() ? 1 : seen.z) / camera->GetProjectionMatrix().m[1][1];
    const float size = Gizmos::s_scale * kPixelsPerScale * height / viewportHeight;
    if (size > 0 && std::isfinite(size)) GetNode()->SetScale({size, size, size});
}

// Of several lines there, the one nearest to the pointer; of those on the same pixel, the one nearest to the eye.
bool AxisHandle::SnapTest(const Vector2 &pointer) {
    if (dragging_) return true;
    hoverAxis_ = 0;
    ICamera *camera = IsVisible() ? scene_->GetActiveCamera() : nullptr;
    std::pair nearest = {kReach, std::numeric_limits<float>::infinity()};
    for (int32_t line = 0; camera && line < lines_->GetLineCount(); ++line) {
        Vector3 from, to;
        lines_->GetLine(line, from, to);
        TransformPointAffine(from, GetNode()->GetWorldMatrix()), TransformPointAffine(to, GetNode()->GetWorldMatrix());
        Vector2 start, end;
        if (!camera->WorldToScreen(from, start, render::kBackBuffer) ||
            !camera->WorldToScreen(to, end, render::kBackBuffer))
            continue;
        const Vector2 way = end - start, offset = pointer - start;
        const float square = way.x * way.x + way.y * way.y;
        const float share = square > 0 ? std::clamp((offset.x * way.x + offset.y * way.y) / square, 0.f, 1.f) : 0;
        const Vector3 point = from + (to - from) * share;
        const std::pair distance = {std::round((offset - way * share).Length()),
                                    (point - camera->GetSpaceNode()->GetWorldPosition()).Length()};
        if (!(distance < nearest)) continue;
        nearest = distance;
        caught_ = point;
        hoverAxis_ = GetPart(lines_->GetIndexData()[size_t(2 * line)]);
    }
    Paint();
    return hoverAxis_ != 0;
}

float AxisHandle::GetWay(const Vector2 &pointer, const Vector3 &from, const Vector3 &direction) const {
    constexpr float kLeastSine = 0.05f; // from the direction to the view along it, where a pixel is a long way
    const ICamera *camera = scene_->GetActiveCamera();
    if (!camera) return 0;
    float way = 0;
    for (const auto &[pixel, sign] : {std::pair(pointer, 1.f), std::pair(dragStart_, -1.f)}) {
        math3d::Line3 ray;
        camera->ScreenToWorld(pixel, ray, render::kBackBuffer);
        const Vector3 view = ray.vector.Normalized(), offset = ray.start - from;
        const float cosine = view.Dot(direction), square = 1 - cosine * cosine;
        if (!(square > kLeastSine * kLeastSine)) return 0;
        way += sign * (direction.Dot(offset) - cosine * view.Dot(offset)) / square;
    }
    return std::isfinite(way) ? way : 0;
}

void AxisHandle::DoDragging(const Vector2 &pointer, Matrix &change) {
    change.SetIdentity();
    if (dragging_) Pull(pointer, startMatrix_.GetRow(dragAxis_ - 1).Normalized(), change);
}

// --- The three kinds

class MoveHandle final : public AxisHandle {
    void Build(ISpaceLines &lines) override { lines.InitAxesGizmo(1); }
    void Pull(const Vector2 &pointer, const Vector3 &axis, Matrix &change) override {
        change.SetRow(3, axis * GetWay(pointer, GetOrigin(), axis));
    }
};

// Three circles.
class TurnHandle final : public AxisHandle {
    void Build(ISpaceLines &lines) override {
        constexpr int32_t kSegments = 48;
        lines.Init(3 * kSegments, 3 * kSegments);
        for (int32_t i = 0; i < 3 * kSegments; ++i) {
            const int32_t axis = i / kSegments, step = i % kSegments;
            const float angle = math3d::kTurn * float(step) / kSegments;
            const float a = std::cos(angle), b = std::sin(angle);
            lines.SetVertex(i, axis == 0 ? Vector3{0, a, b} : axis == 1 ? Vector3{a, 0, b} : Vector3{a, b, 0});
            lines.SetIndex(2 * i, i);
            lines.SetIndex(2 * i + 1, axis * kSegments + (step + 1) % kSegments);
        }
    }
    void Pull(const Vector2 &pointer, const Vector3 &axis, Matrix &change) override {
        const Vector3 radius = caught_ - GetOrigin();
        const float angle = GetWay(pointer, caught_, axis.Cross(radius).Normalized()) / GetSize();
        change = Matrix::MakeRotation(axis, angle);
        change.SetRow(3, GetOrigin() - Transformed(GetOrigin(), change));
    }
};

// The place that the pointer has caught stays under it.
class ScaleHandle final : public AxisHandle {
    // A line with a cube at its end.
    void Build(ISpaceLines &lines) override {
        constexpr int32_t kVertices = 10, kLines = 13;
        constexpr float kHalf = 0.06f;
        lines.Init(3 * kLines, 3 * kVertices);
        for (int32_t axis = 0, index = 0; axis < 3; ++axis) {
            const Vector3 along = {float(axis == 0), float(axis == 1), float(axis == 2)};
            const int32_t first = axis * kVertices, corners = first + 2;
            const auto addLine = [&](int32_t from, int32_t to) {
                lines.SetIndex(index++, from), lines.SetIndex(index++, to);
            };
            lines.SetVertex(first + 1, along * (1 - 2 * kHalf));
            addLine(first, first + 1);
            for (int32_t corner = 0; corner < 8; ++corner) {
                const auto side = [&](int bit) { return corner & bit ? kHalf : -kHalf; };
                lines.SetVertex(corners + corner, along * (1 - kHalf) + Vector3{side(1), side(2), side(4)});
                for (const int bit : {1, 2, 4})
                    if (!(corner & bit)) addLine(corners + corner, corners + (corner | bit));
            }
        }
    }
    void Pull(const Vector2 &pointer, const Vector3 &axis, Matrix &change) override {
        constexpr float kLeast = 0.01f;
        const float caught = std::max(axis.Dot(caught_ - GetOrigin()), GetSize() / 4);
        const float more = std::max(GetWay(pointer, GetOrigin(), axis) / caught, kLeast - 1);
        const float parts[] = {axis.x, axis.y, axis.z};
        for (int row = 0; row < 3; ++row) change.SetRow(row, change.GetRow(row) + axis * (parts[row] * more));
        change.SetRow(3, axis * (-axis.Dot(GetOrigin()) * more));
    }
};

std::unique_ptr<HandleBase> MakeHandle(int index) {
    if (index == Gizmos::Move) return std::make_unique<MoveHandle>();
    if (index == Gizmos::Turn) return std::make_unique<TurnHandle>();
    return std::make_unique<ScaleHandle>();
}

} // namespace

HandleBase *Gizmos::Get(int index) {
    if (index < 0 || index >= kCount) return nullptr;
    auto &[handle, lines] = gizmos_[size_t(index)];
    if (!lines) {
        handle = MakeHandle(index);
        handle->Init(scene_);
        lines.Watch(handle->GetNode()->GetObject());
    }
    return handle.get();
}

HandleBase *IScene::GetGizmo(int index) {
    auto *lines = FindManager<SpaceLinesMgr>(*this);
    return lines ? lines->GetGizmos().Get(index) : nullptr;
}

} // namespace kivo::world
