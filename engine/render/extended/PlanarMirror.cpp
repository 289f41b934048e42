#include "engine/render/extended/PlanarMirror.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/math3d/CameraMatrices.h"
#include "engine/render/D3DDevice.h"
#include "engine/render/Renderer.h"
#include "engine/render/extended/PlanarMirrorList.h"
#include "engine/render/pipeline/RenderMethodEffect.h"
#include "engine/render/pipeline/RenderStep.h"
#include "engine/render/target/RenderTargetMgr.h"

#include <numeric>

namespace kivo::render {

using math3d::Matrix;
using math3d::Plane;

namespace {

using Column = std::array<float, 4>;

constexpr int32_t kBestQuality = 2;

Column Apply(const Matrix &matrix, const Column &column) {
    Column result;
    for (size_t row = 0; row < result.size(); ++row)
        result[row] = std::inner_product(column.begin(), column.end(), matrix.m[row], 0.f);
    return result;
}

// Returns the camera's projection with `plane` as its near plane. That cuts off everything on the camera's side of the
// plane, without support from the shaders. The far plane is tilted so that it goes through the frustum's farthest
// corner.
Matrix ClipToPlane(const CameraBase &camera, const Plane &plane) {
    Matrix projection = camera.GetProjectionMatrix();
    const auto &[normal, distance] = plane;
    Column inView = Apply(camera.GetWorldMatrix(), {normal.x, normal.y, normal.z, -distance});
    if (inView[3] > 0) std::ranges::transform(inView, inView.begin(), std::negate());
    const Column inClip = Apply(Inverted(projection), inView);
    const float atCorner = std::abs(inClip[0]) + std::abs(inClip[1]) + inClip[2] + inClip[3];
    if (!(atCorner > 1e-6f && inView[3] < -1e-6f))
        return projection; // the plane is out of sight, or goes through the eye
    for (size_t row = 0; row < inView.size(); ++row) projection.m[row][2] = inView[row] / atCorner;
    return projection;
}

// Draws the layers from the background to the transparent ones, with reversed winding.
class ReflectionRenderStep final : public RenderStep {
public:
    void Render(const StepView &view) const override {
        const RenderMethodEffect::SceneScope active(&view.scene);
        const RenderMethodEffect::MirrorScope mirrored;
        view.scene.SortStages();
        RenderStages(view.scene, layer::Background - 8, layer::Transparent + 7);
    }
};

} // namespace

Matrix MakeTextureProjection(const Matrix &view, const Matrix &projection) {
    const device::KivoDevice *device = device::KivoDevice::Current();
    const float down = device && device->GetCaps().bottomLeftTargets ? 0.5f : -0.5f;
    const Matrix toTexture = {{{0.5f, 0, 0, 0}, {0, down, 0, 0}, {0, 0, 0, 0}, {0.5f, 0.5f, 1, 1}}};
    return Product(Product(view, projection), toTexture);
}

PlanarMirror::PlanarMirror() {
    scene_.SetCamera(&camera_);
    PlanarMirrorList::Instance().OnCreated(*this);
    CreateTarget();
}

PlanarMirror::~PlanarMirror() { PlanarMirrorList::Instance().OnDestroyed(*this); }

void PlanarMirror::SetRegistered(bool on) { PlanarMirrorList::Instance().SetRegistered(*this, on); }

void PlanarMirror::SetBackgroundTexture(const char *name) {
    background_ = name && *name ? Renderer::Instance().CreateTexture(name) : nullptr;
}

// --- Target

void PlanarMirror::CreateTarget() {
    if (target_ || !device::KivoDevice::Current()) return;
    const DeviceMode &mode = D3DDevice::Instance().GetMode();
    const auto side = [this](int32_t ofWindow) { return (ofWindow >> (kBestQuality - quality_)) + 1; };
    const TextureSize size = {side(mode.width), side(mode.height)};
    texture_ = MakeTargetTexture("mirror_reflect", size, image::PF_A8R8G8B8);
    if (!texture_) return;
    const SurfaceTargetDesc surface = {.resolveTexture = texture_.get(),
                                       .width = uint32_t(size.width),
                                       .height = uint32_t(size.height),
                                       .colorFormat = image::PF_A8R8G8B8,
                                       .depthFormat = image::PF_D24S8,
                                       .samples = uint32_t(mode.multiSample)}; // same antialiasing as in the window
    target_ = Own(RenderTargetMgr::Instance().CreateSurfaceTarget("mirror_reflect", surface));
    if (target_) target_->SetClearColor(0xff000000);
}

void PlanarMirror::DropTarget() {
    texture_ = nullptr; // first, so that it is freed with its target
    target_.reset();
}

bool PlanarMirror::EnableTarget(bool on) {
    on ? CreateTarget() : DropTarget();
    return true;
}

void PlanarMirror::SetQuality(int32_t level) {
    if (level < 0 || level > kBestQuality) return;
    quality_ = level;
    DropTarget();
    CreateTarget();
}

// --- Each frame

void PlanarMirror::SetPlane(const Plane &plane, const Matrix &view, const Matrix &projection) {
    plane_ = plane;
    reflection_ = MakeReflection(plane);
    const Matrix mirroredView = Product(reflection_, view);
    textureMatrix_ = MakeTextureProjection(mirroredView, projection);
    camera_.SetProjectionMatrix(projection);
    camera_.SetViewMatrix(mirroredView);
}

bool PlanarMirror::RenderMirror() {
    if (!target_ || !target_->Apply()) {
        common::LogError("reflection target empty");
        return false;
    }
    SetOpaqueStates();
    target_->RequestClear(); // each view needs a new picture
    target_->ClearOnce(scene_.GetEnvironment() ? &scene_.GetEnvironment()->background : nullptr);
    CameraBase clipping = camera_;
    clipping.SetProjectionMatrix(ClipToPlane(camera_, plane_));
    scene_.SetCamera(&clipping);
    ReflectionRenderStep().Render({scene_, *target_});
    target_->Resolve();
    scene_.SetCamera(&camera_);
    return true;
}

} // namespace kivo::render
