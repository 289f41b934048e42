#include "engine/world/shadow/ShadowFit.h"

#include "engine/math3d/CameraMatrices.h"
#include "engine/math3d/Components.h"

#include <algorithm>
#include <cmath>

namespace kivo::world {

using math3d::MakeOrtho;
using math3d::MakePerspective;
using math3d::Matrix;
using math3d::Vector3;

namespace {

constexpr Vector3 kMinHalfThickness = {1e-3f, 1e-3f, 1e-3f}; // a flat caster seen from its edge still has a map
constexpr float kMinSine = 1e-3f;
constexpr float kMinTexels = 512; // smallest size of a map; other sizes are multiples of it
constexpr float kMinViewDistance = 20;

// After the perspective, the light shines down the y axis. This turns it to the z axis, where depths go from 0.5 to
// 2.5.
constexpr Matrix kLookDown = {{{1, 0, 0, 0}, {0, 0, -1, 0}, {0, 1, 0, 0}, {0, -0.5f, 1.5f, 1}}};
constexpr float kLookDownNear = 0.4f, kLookDownFar = 2.6f;

Matrix MakeView(Matrix orientation, const Vector3 &position) {
    orientation.SetRow(3, position);
    return Inverted(orientation);
}

// Transforms a box from light space to the space with that orientation.
AABB SeenFrom(const Matrix &orientation, AABB box, const Matrix &light) {
    box.TransformRotation(Product(light, MakeView(orientation, {})));
    box.half = Max(box.half, kMinHalfThickness);
    return box;
}

// The edges of shadows flicker when the texels of the map move on the ground. So a map that follows the viewer or its
// casters moves by whole texels, and grows in steps of an eighth of an octave. The texels are aligned with the center
// of the last map: when the sun moves, they rotate around that point. Around a distant one, such as the origin of the
// world, the same rotation would move them much further.

Vector3 ToWholeTexels(const Vector3 &wanted, const Vector3 &last, const Matrix &orientation, const Vector3 &half) {
    const double texels[] = {2.0 * half.x / kMinTexels, 2.0 * half.y / kMinTexels, 2.0 * half.z / kMinTexels};
    const Vector3 displacement = wanted - last;
    if (!std::isfinite(displacement.Dot(displacement))) return wanted;
    Vector3 center = last;
    for (const int axis : {0, 1, 2}) {
        const Vector3 along = orientation.GetRow(axis);
        center += along * float(std::round(displacement.Dot(along) / texels[axis]) * texels[axis]);
    }
    return center;
}

Vector3 ToWholeSteps(const Vector3 &half) {
    const auto raise = [](float size) { return std::exp2(std::ceil(std::log2(size) * 8) / 8); };
    return {raise(half.x), raise(half.y), raise(half.z)};
}

// The perspective of a map. It looks at a right angle to the light, as close to the viewer's direction as possible.
class Warp {
public:
    Warp(const Vector3 &direction, const Matrix &viewer) {
        const Vector3 side = viewer.GetRow(2).Normalized().Cross(direction);
        sine_ = side.Length();
        if (!IsPossible()) return;
        const Vector3 forward = direction.Cross(side).Normalized(), up = -direction;
        orientation_.SetIdentity();
        orientation_.SetRow(0, up.Cross(forward));
        orientation_.SetRow(1, up);
        orientation_.SetRow(2, forward);
    }

    bool IsPossible() const { return sine_ >= kMinSine; }
    const Matrix &GetOrientation() const { return orientation_; }
    // Distance of the near plane, for casters that begin at `fromViewer` from the viewer and are `depth` deep.
    float GetDistance(float fromViewer, float depth, float rate) const {
        const float n = std::max(fromViewer, kMinViewDistance);
        return (n + std::sqrt(n * (n + depth * sine_))) / sine_ * rate;
    }
    // `beyond` extends the map along the light. 1 is half the height of the perspective.
    ShadowCamera MakeCamera(const Vector3 &target, float distance, const Matrix &perspective, float beyond) const {
        Matrix view = MakeView(orientation_, target - orientation_.GetRow(2) * distance);
        view.PostMultiply(perspective);
        view.PostMultiply(kLookDown);
        return {view, MakeOrtho(2, 1, kLookDownNear, kLookDownFar + beyond)};
    }

private:
    Matrix orientation_;
    float sine_; // between the view and the light
};

} // namespace

Matrix ShadowCamera::GetShadowMatrix() const { return Product(view, projection); }

Matrix MakeLightOrient(const Vector3 &direction, const Vector3 &up) {
    Vector3 right = direction.Cross(up);
    if (right.IsEqual({}, 1e-4f)) right = {0, 0, 1};
    Matrix orientation;
    orientation.MakeOrient(direction, right.Cross(direction).Normalized());
    return orientation;
}

ShadowCamera FitBox(const AABB &casters, const Matrix &light, const ShadowDepths &depths, const Vector3 &last) {
    const Vector3 half = ToWholeSteps(Max(casters.half, kMinHalfThickness));
    const Vector3 center = ToWholeTexels(Rotated(casters.GetCenter(), light), last, light, half);
    return {MakeView(light, center - light.GetRow(2) * std::abs(depths.lightDistanceOffset + half.z)),
            MakeOrtho(2 * half.x, 2 * half.y, depths.nearClip, 2 * half.z + depths.farClip), center};
}

ShadowCamera FitSphere(const ShadowSphere &casters, const Vector3 &direction, const Vector3 &last) {
    const float radius = casters.radius;
    const Matrix orientation = MakeLightOrient(direction);
    const Vector3 center = ToWholeTexels(casters.center, last, orientation, {radius, radius, radius});
    return {MakeView(orientation, center - direction * (radius + kSphereDepths.lightDistanceOffset)),
            MakeOrtho(2 * radius, 2 * radius, kSphereDepths.nearClip, 4 * radius + kSphereDepths.farClip), center};
}

std::optional<ShadowCamera> FitBoxInPerspective(const AABB &casters, const Matrix &light, const ShadowDepths &depths,
                                                const Matrix &viewer, float rate) {
    const Warp warp(light.GetRow(2), viewer);
    if (!warp.IsPossible() || !(rate > 0)) return {};
    Matrix viewerAxes = viewer;
    viewerAxes.RemoveScale();
    const Vector3 half = SeenFrom(warp.GetOrientation(), casters, light).half;
    const float zNear = warp.GetDistance(SeenFrom(viewerAxes, casters, light).min.z, 2 * half.z, rate);
    const float slopeX = half.x / zNear, slopeY = half.y / zNear;
    // Objects that receive the shadows are behind the box. Include as much of them as FitBox does.
    const float beyond = std::max(depths.farClip - depths.lightDistanceOffset, 0.f) / half.y;
    return warp.MakeCamera(Rotated(casters.GetCenter(), light), zNear + half.z,
                           MakePerspective(1 / slopeX, 1 / slopeY, zNear, zNear + 2 * half.z), beyond);
}

std::optional<ShadowCamera> FitSphereInPerspective(const ShadowSphere &casters, const Vector3 &direction,
                                                   const Matrix &viewer, float rate) {
    const Warp warp(direction, viewer);
    if (!warp.IsPossible() || !(rate > 0)) return {};
    const auto &[center, radius] = casters;
    const float zNear = warp.GetDistance((center - viewer.GetRow(3)).Length() - radius, 2 * radius, rate);
    const float slope = std::tan(std::asin(radius / (zNear + radius)));
    return warp.MakeCamera(center, zNear + radius, MakePerspective(1 / slope, 1 / slope, zNear, zNear + 2 * radius), 0);
}

} // namespace kivo::world
