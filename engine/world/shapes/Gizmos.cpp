#include "engine/world/shapes/Gizmos.h"

#include "engine/math3d/Angles.h"
#include "engine/math3d/RayTests.h"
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
constexpr float kReach = 6;       // pixels; the pointer catches a line within this distance
constexpr float kMinSine = 0.05f; // of the angle between an axis and the view; below it, a pixel is a long way

// Base class of the three handles. The parts are the three axes, numbered from 1, with a third of the vertices each.
// The lines have the size 1, and their node scales them. The point that the pointer has caught follows it on the
// screen.
class AxisHandle : public HandleBase {
public:
    void Init(IScene &scene) override;
    void Update(float viewportHeight) override;
    bool SnapTest(const Vector2 &pointer) override;
    void StartDragging(const Vector2 &pointer) override;
    void DoDragging(const Vector2 &pointer, Matrix &change) override;

protected:
    // An axis can end in a convex solid, which the pointer can catch anywhere on its surface. `firstOfHead` is the
    // first vertex of the solid, counted from the start of the axis. 0 if there is no solid.
    explicit AxisHandle(int32_t firstOfHead = 0) : firstOfHead_(firstOfHead) {}

    virtual void Build(ISpaceLines &lines) = 0;
    // Computes the change in world space if an axis is dragged to a pixel. `change` is initially the identity.
    virtual void Pull(const Vector2 &pixel, const Vector3 &axis, Matrix &change) = 0;

    // Direction from the camera to the point. Not normalized.
    Vector3 GetSight(const Vector3 &point) const;
    math3d::Line3 GetRay(const Vector2 &pixel) const;
    // Finds the point of a line in world space that is closest to the pixel on the screen. Returns its distance from
    // `from`.
    float FindAlong(const Vector2 &pixel, const Vector3 &from, const Vector3 &direction) const;
    Vector3 GetOrigin() const { return startMatrix_.GetRow(3); }
    float GetSize() const { return startMatrix_.GetRow(0).Length(); }

    Vector3 caught_; // world position that the pointer has hit

private:
    int32_t GetVerticesOfAxis() const { return lines_->GetVertexCount() / 3; }
    int32_t GetPart(int32_t vertex) const { return 1 + vertex / GetVerticesOfAxis(); }
    bool CanDrag(int32_t part) const;
    Vector3 GetCorner(int32_t vertex) const;
    float HitHead(const math3d::Line3 &ray, int32_t part) const;
    Vector3 GetForward() const { return scene_->GetActiveCamera()->GetSpaceNode()->GetWorldMatrix().GetRow(2); }
    void Paint();

    int32_t firstOfHead_;
    Vector2 grip_; // pixels from the pointer to the caught point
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

// Keeps the size on the screen the same at any distance.
void AxisHandle::Update(float viewportHeight) {
    const ICamera *camera = scene_->GetActiveCamera();
    if (!camera) return;
    Vector3 seen;
    camera->WorldToCamera(GetNode()->GetWorldPosition(), seen);
    const float height = 2 * (camera->IsOrtho() ? 1 : seen.z) / camera->GetProjectionMatrix().m[1][1];
    const float size = Gizmos::s_scale * kPixelsPerScale * height / viewportHeight;
    if (size > 0 && std::isfinite(size)) GetNode()->SetScale({size, size, size});
}

Vector3 AxisHandle::GetSight(const Vector3 &point) const {
    const ICamera &camera = *scene_->GetActiveCamera();
    return camera.IsOrtho() ? GetForward() : point - camera.GetSpaceNode()->GetWorldPosition();
}

math3d::Line3 AxisHandle::GetRay(const Vector2 &pixel) const {
    math3d::Line3 ray;
    scene_->GetActiveCamera()->ScreenToWorld(pixel, ray, render::kBackBuffer);
    return ray;
}

float AxisHandle::FindAlong(const Vector2 &pixel, const Vector3 &from, const Vector3 &direction) const {
    // Move the ray parallel to the screen into the plane through the camera and the line, and intersect the two there.
    const Vector3 forward = GetForward().Normalized(), normal = direction.Cross(GetSight(from)).Normalized();
    const Vector3 aside = normal - forward * normal.Dot(forward), across = normal.Cross(direction);
    const auto intoPlane = [&](const Vector3 &v) { return v - aside * (v.Dot(normal) / aside.Dot(normal)); };
    const math3d::Line3 ray = GetRay(pixel);
    const Vector3 view = intoPlane(ray.vector).Normalized(), offset = intoPlane(ray.start - from);
    // Limit the result for pixels beyond the vanishing point of the line.
    const float along = view.Dot(direction), approach = std::max(view.Dot(across), kMinSine * std::abs(along));
    const float position = offset.Dot(direction) - offset.Dot(across) * along / approach;
    return std::isfinite(position) ? position : 0;
}

// An arm that points at the camera cannot be dragged.
bool AxisHandle::CanDrag(int32_t part) const {
    const Matrix &world = GetNode()->GetWorldMatrix();
    const Vector3 axis = world.GetRow(part - 1).Normalized();
    return !firstOfHead_ || axis.Cross(GetSight(world.GetRow(3)).Normalized()).Length() > kMinSine;
}

Vector3 AxisHandle::GetCorner(int32_t vertex) const {
    Vector3 corner;
    lines_->GetVertex(vertex, corner);
    TransformPointAffine(corner, GetNode()->GetWorldMatrix());
    return corner;
}

// Tests the triangles between any three corners. Together they cover a convex solid.
float AxisHandle::HitHead(const math3d::Line3 &ray, int32_t part) const {
    float hit = 1;
    const int32_t end = part * GetVerticesOfAxis(),
                  begin = firstOfHead_ ? end - GetVerticesOfAxis() + firstOfHead_ : end;
    for (int32_t a = begin; a < end; ++a)
        for (int32_t b = a + 1; b < end; ++b)
            for (int32_t c = b + 1; c < end; ++c)
                RayHitTriangle(ray, GetCorner(a), GetCorner(b), GetCorner(c), hit, false);
    return hit;
}

// If several parts are within reach, selects the one closest to the pointer. If these are on the same pixel, selects
// the one closest to the camera.
bool AxisHandle::SnapTest(const Vector2 &pointer) {
    if (dragging_) return true;
    hoverAxis_ = 0;
    ICamera *camera = IsVisible() ? scene_->GetActiveCamera() : nullptr;
    std::pair nearest = {kReach, std::numeric_limits<float>::infinity()};
    const auto offer = [&](int32_t part, const Vector3 &point) {
        Vector2 pixel;
        if (!camera->WorldToScreen(point, pixel, render::kBackBuffer)) return;
        const std::pair distance = {std::round((pixel - pointer).Length()),
                                    (point - camera->GetSpaceNode()->GetWorldPosition()).Length()};
        if (!(distance < nearest) || !CanDrag(part)) return;
        nearest = distance;
        caught_ = point;
        hoverAxis_ = part;
    };
    for (int32_t line = 0; camera && line < lines_->GetLineCount(); ++line) {
        const auto ends = lines_->GetIndexData().subspan(size_t(2 * line), 2);
        const Vector3 from = GetCorner(ends[0]), way = GetCorner(ends[1]) - from, direction = way.Normalized();
        offer(GetPart(ends[0]), from + direction * std::clamp(FindAlong(pointer, from, direction), 0.f, way.Length()));
    }
    for (int32_t part = 1; camera && part <= 3; ++part) {
        const math3d::Line3 ray = GetRay(pointer);
        const float hit = HitHead(ray, part);
        if (hit < 1) offer(part, ray.start + ray.vector * hit);
    }
    Paint();
    return hoverAxis_ != 0;
}

void AxisHandle::StartDragging(const Vector2 &pointer) {
    HandleBase::StartDragging(pointer);
    Vector2 caught = pointer;
    if (ICamera *camera = scene_->GetActiveCamera()) camera->WorldToScreen(caught_, caught, render::kBackBuffer);
    grip_ = caught - pointer;
    if (!dragging_ || !firstOfHead_ || !scene_->GetActiveCamera()) return;
    // An arm is dragged along its center line, which goes through the object.
    const Vector3 axis = startMatrix_.GetRow(dragAxis_ - 1).Normalized();
    caught_ = GetOrigin() + axis * FindAlong(caught, GetOrigin(), axis);
}

void AxisHandle::DoDragging(const Vector2 &pointer, Matrix &change) {
    change.SetIdentity();
    if (dragging_ && scene_->GetActiveCamera())
        Pull(pointer + grip_, startMatrix_.GetRow(dragAxis_ - 1).Normalized(), change);
}

// --- The three kinds

class MoveHandle final : public AxisHandle {
public:
    MoveHandle() : AxisHandle(1) {}

private:
    void Build(ISpaceLines &lines) override { lines.InitAxesGizmo(1); }
    void Pull(const Vector2 &pixel, const Vector3 &axis, Matrix &change) override {
        change.SetRow(3, axis * FindAlong(pixel, caught_, axis));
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
    void Pull(const Vector2 &pixel, const Vector3 &axis, Matrix &change) override {
        const float angle = GetAngle(pixel, axis);
        change = Matrix::MakeRotation(axis, std::isfinite(angle) ? angle : 0);
        change.SetRow(3, GetOrigin() - Transformed(GetOrigin(), change));
    }
    float GetAngle(const Vector2 &pixel, const Vector3 &axis) const {
        constexpr float kMinOpening = 0.1f; // ratio of the axes of the ellipse on the screen
        const Vector3 sight = GetSight(GetOrigin()).Normalized(), radius = caught_ - GetOrigin();
        if (std::abs(sight.Dot(axis)) < kMinOpening) { // seen from the side, the circle rolls with the pointer
            const Vector3 direction = sight.Cross(axis).Normalized() * (radius.Dot(sight) > 0 ? -1.f : 1.f);
            return FindAlong(pixel, caught_, direction) / GetSize();
        }
        // Direction in which the plane through the camera, the center and the pixel intersects that of the circle.
        const auto directionOf = [&](const Vector3 &view, const Vector3 &offset) {
            return axis.Cross(view.Cross(offset));
        };
        const math3d::Line3 ray = GetRay(pixel);
        const Vector3 from = directionOf(GetSight(caught_), radius);
        const Vector3 to = directionOf(ray.vector, ray.start - GetOrigin());
        return std::atan2(axis.Dot(from.Cross(to)), from.Dot(to));
    }
};

// Scales along an axis so that the caught point stays under the pointer.
class ScaleHandle final : public AxisHandle {
public:
    ScaleHandle() : AxisHandle(2) {}

private:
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
    void Pull(const Vector2 &pixel, const Vector3 &axis, Matrix &change) override {
        constexpr float kMin = 0.01f;
        const float caught = std::max(axis.Dot(caught_ - GetOrigin()), GetSize() / 4);
        const float more = std::max(FindAlong(pixel, caught_, axis) / caught, kMin - 1);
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
