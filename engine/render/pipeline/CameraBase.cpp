/*
 * Keeps a camera's world, view and projection matrices in step with the lens values behind them,
 * and converts points between world space, camera space and pixels. Setters store what they are
 * given and mark the rest as out of date; the getters of the view, the frustum and the final
 * matrices compute these on the next request. Matrices act on row vectors, so a translation is in
 * row 3, and depth grows away from the camera. Shake (the pre-view matrix) and zoom affect the
 * final matrices alone, not the frustum or the conversions of points.
 */
#include "engine/render/pipeline/CameraBase.h"

#include "engine/math3d/Angles.h"
#include "engine/math3d/CameraMatrices.h"
#include "engine/math3d/Line.h"
#include "engine/render/Renderer.h"

#include <cmath>
#include <utility>

namespace kivo::render {

using math3d::Matrix;
using math3d::Vector2;
using math3d::Vector3;

namespace {

constexpr float kDegreesPerRadian = 57.29578f;
constexpr float kFarthestPlane = 1000000;

Vector2 GetCenter(const Viewport &viewport) {
    return {float(viewport.x) + float(viewport.width) * 0.5f, float(viewport.y) + float(viewport.height) * 0.5f};
}

} // namespace

// --- Projection

void CameraBase::SetPerspective(float fov, float aspect, float zNear, float zFar) {
    ortho_ = false;
    fov_ = fov;
    aspect_ = aspect;
    SetClipPlanes(zNear, zFar);
    BuildProjection();
}

void CameraBase::SetOrtho(float width, float height, float zNear, float zFar) {
    ortho_ = true;
    orthoWidth_ = width;
    orthoHeight_ = height;
    SetClipPlanes(zNear, zFar);
    BuildProjection();
}

// A plane at or below the tolerance keeps its previous value: near 0 and far 500 on a new camera
// leave near at 1 and set far to 500.
void CameraBase::SetClipPlanes(float zNear, float zFar) {
    if (zNear > math3d::kTolerance) zNear_ = zNear;
    if (zFar > math3d::kTolerance) zFar_ = zFar;
}

// Takes the near plane as given, unlike SetClipPlanes, and limits the far plane to kFarthestPlane.
void CameraBase::SetZRange(float zNear, float zFar) {
    zNear_ = zNear;
    zFar_ = zFar < kFarthestPlane ? zFar : kFarthestPlane;
    BuildProjection();
}

Matrix CameraBase::MakePerspective(float fov) const {
    const float y = 1 / std::tan(fov * math3d::kRadiansPerDegree * 0.5f);
    return math3d::MakePerspective(y / aspect_, y, zNear_, zFar_);
}

// Replaces a matrix set by SetProjectionMatrix, including anything in it that the lens values
// cannot express.
void CameraBase::BuildProjection() {
    projection_ = ortho_ ? math3d::MakeOrtho(orthoWidth_, orthoHeight_, zNear_, zFar_) : MakePerspective(fov_);
    OnChanged();
}

// Recovers the lens values from the matrix, because the pixel conversions and zoom work with them.
// Near 1 and far 5 in perspective give m[2][2] = 1.25 and m[3][2] = -1.25, from which follow near
// = 1.25 / 1.25 = 1 and far = 1 * 1.25 / 0.25 = 5.
void CameraBase::SetProjectionMatrix(const Matrix &projection) {
    projection_ = projection;
    const auto &m = projection_.m;
    ortho_ = !(m[2][3] > math3d::kTolerance);
    fov_ = std::atan(1 / m[1][1]) * 2 * kDegreesPerRadian;
    aspect_ = m[1][1] / m[0][0];
    zNear_ = -m[3][2] / m[2][2];
    zFar_ = ortho_ ? zNear_ + 1 / m[2][2] : zNear_ * m[2][2] / (m[2][2] - 1);
    if (ortho_) {
        orthoWidth_ = 2 / m[0][0];
        orthoHeight_ = 2 / m[1][1];
    }
    OnChanged();
}

// --- Position

void CameraBase::SetViewMatrix(const Matrix &view) {
    view_ = view;
    viewValid_ = true;
    // Inverted at once, because CameraToWorld, GetFrustum and others read world_ directly, without
    // a validity check.
    world_ = Inverted(view_);
    OnChanged();
}

void CameraBase::SetWorldMatrix(const Matrix &world) {
    world_ = world;
    viewValid_ = false;
    OnChanged();
}

void CameraBase::SetPreViewMatrix(const Matrix &preView) {
    preView_ = preView;
    dirty_ = true;
}

// Divides the field of view, so zoom 2 turns 90 degrees into 45. An orthographic camera ignores
// it.
void CameraBase::SetZoom(float zoom) {
    zoom_ = zoom;
    dirty_ = true;
}

// --- Derived values

void CameraBase::OnChanged() {
    dirty_ = true;
    frustumValid_ = false;
}

const Matrix &CameraBase::GetViewMatrix() const {
    if (!std::exchange(viewValid_, true)) view_ = Inverted(world_);
    return view_;
}

ViewFrustum &CameraBase::GetFrustum() {
    if (!std::exchange(frustumValid_, true)) frustum_.Build(world_, projection_);
    return frustum_;
}

void CameraBase::UpdateFinalMatrices() const {
    // The pre-view matrix comes first, so it moves points in world space before the view is
    // applied.
    Multiply(preView_, GetViewMatrix(), finalView_);
    // Without zoom, keep the matrix as it was set, because it may contain more than a field of view.
    finalProjection_ = ortho_ || zoom_ == 1 ? projection_ : MakePerspective(fov_ / zoom_);
    dirty_ = false;
}

const Matrix &CameraBase::GetFinalViewMatrix() const {
    if (dirty_) UpdateFinalMatrices();
    return finalView_;
}

const Matrix &CameraBase::GetFinalProjectionMatrix() const {
    if (dirty_) UpdateFinalMatrices();
    return finalProjection_;
}

CameraRelativeView CameraBase::GetCameraRelativeView(bool isFinal) const {
    CameraRelativeView near = {{}, GetViewMatrix()};
    const auto &m = near.view.m;
    const bool hasPlace = m[0][3] == 0 && m[1][3] == 0 && m[2][3] == 0; // a light's view may include a perspective
    if (!hasPlace) return {{}, isFinal ? GetFinalViewMatrix() : near.view};
    const Vector3 eye = world_.GetRow(3);
    // Far from the world's origin, floats are too coarse for smooth movement. An eye at x = 1000.3
    // gives origin 1000, and the view only has to carry the remaining -0.3.
    near.origin = {std::round(eye.x), std::round(eye.y), std::round(eye.z)};
    // Transformed adds row 3, so the old translation must be cleared before the small offset is
    // rotated.
    near.view.SetRow(3, {});
    near.view.SetRow(3, Transformed(near.origin - eye, near.view));
    if (!isFinal) return near;
    Matrix preView = preView_;
    // Makes the pre-view matrix work on positions relative to the origin: it keeps its rotation,
    // and its translation becomes the distance by which it moves the origin.
    preView.SetRow(3, Transformed(near.origin, preView_) - near.origin);
    near.view = Product(preView, near.view);
    return near;
}

// --- Conversion of positions

Vector3 CameraBase::WorldToCamera(const Vector3 &point) const { return Transformed(point, GetViewMatrix()); }

Vector3 CameraBase::CameraToWorld(const Vector3 &point) const { return Transformed(point, world_); }

// For 800 x 600 pixels, 90 degrees and aspect 4/3, the focal length is 300, so (1, 1, 2) lands 150
// pixels right of and above the centre, at (550, 150). A point behind the camera gets a negated
// pixel and the result false.
bool CameraBase::CameraToScreen(const Vector3 &point, Vector2 &pixel, const Viewport &viewport) const {
    const auto width = float(viewport.width), height = float(viewport.height);
    const float focalLength = height * 0.5f * projection_.m[1][1]; // in pixels
    const Vector2 offset = ortho_ ? Vector2{point.x * width / orthoWidth_, -point.y * height / orthoHeight_}
                                  : Vector2{point.x * focalLength * width / (point.z * height * aspect_),
                                            -point.y * focalLength / point.z};
    const bool isBehind = point.z < 0;
    pixel = GetCenter(viewport) + offset;
    if (isBehind) pixel = -pixel;
    return !isBehind;
}

bool CameraBase::WorldToScreen(const Vector3 &point, Vector2 &pixel, const Viewport &viewport) const {
    return CameraToScreen(WorldToCamera(point), pixel, viewport);
}

bool CameraBase::CameraToTargetScreen(const Vector3 &point, Vector2 &pixel, uint8_t target) const {
    const std::optional<Viewport> viewport = Renderer::Instance().FindTargetViewport(target);
    return !viewport || CameraToScreen(point, pixel, *viewport);
}

bool CameraBase::WorldToTargetScreen(const Vector3 &point, Vector2 &pixel, uint8_t target) const {
    return CameraToTargetScreen(WorldToCamera(point), pixel, target);
}

// Reverses CameraToScreen at both clip planes. In its example, pixel (550, 150) gives the ray
// (150, 150, 300), which is scaled to depth 1 as (0.5, 0.5, 1). On false, both points are
// unchanged.
bool CameraBase::FindCameraPoints(const Vector2 &pixel, Vector3 &nearPoint, Vector3 &farPoint, uint8_t target) const {
    const std::optional<Viewport> viewport = Renderer::Instance().FindTargetViewport(target);
    if (!viewport || viewport->width <= 0 || viewport->height <= 0) return false;
    const auto width = float(viewport->width), height = float(viewport->height);
    const Vector2 offset = pixel - GetCenter(*viewport);
    if (ortho_) {
        nearPoint = {offset.x * orthoWidth_ / width, -offset.y * orthoHeight_ / height, zNear_};
        farPoint = {nearPoint.x, nearPoint.y, zFar_};
        return true;
    }
    const Vector3 ray{offset.x * aspect_ * height / width, -offset.y, height * 0.5f * projection_.m[1][1]};
    if (!(std::abs(ray.z) > math3d::kTolerance)) return false;
    nearPoint = ray * (zNear_ / ray.z);
    farPoint = ray * (zFar_ / ray.z);
    return true;
}

void CameraBase::ScreenToCameraPoints(const Vector2 &pixel, Vector3 &nearPoint, Vector3 &farPoint,
                                      uint8_t target) const {
    FindCameraPoints(pixel, nearPoint, farPoint, target);
}

// Leaves the ray unchanged if the pixel cannot be converted. The vector reaches from the near to
// the far plane and is not normalized.
void CameraBase::ScreenToRay(const Vector2 &pixel, math3d::Line3 &ray, uint8_t target) const {
    Vector3 nearPoint, farPoint;
    if (!FindCameraPoints(pixel, nearPoint, farPoint, target)) return;
    ray.start = CameraToWorld(nearPoint);
    ray.vector = CameraToWorld(farPoint) - ray.start;
}

} // namespace kivo::render
