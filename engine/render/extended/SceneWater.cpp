#include "engine/render/extended/SceneWater.h"

#include "engine/kvimage/PixelFormats.h"
#include "engine/render/pipeline/RenderMethodEffect.h"
#include "engine/render/pipeline/RenderStep.h"

#include <utility>

namespace kivo::render {

namespace {

constexpr TextureSize kRefractionSize{512, 512};

// Draws all layers.
class RefractionRenderStep final : public RenderStep {
public:
    void Render(const StepView &view) const override {
        const RenderMethodEffect::SceneScope active(&view.scene);
        view.scene.SortStages();
        RenderStages(view.scene, 0, UINT8_MAX);
    }
};

} // namespace

SceneWater::SceneWater(const SceneContext &scene) : scene_(scene.GetHandle()) { refraction_.SetCamera(&viewer_); }

void SceneWater::AddSurface(float height, const ICameraBase &viewer, bool refracts) {
    if (count_++ == 0) {
        if (!std::exchange(isHeightInUse_, false)) height_ = height;
        viewer_ = static_cast<const CameraBase &>(viewer);
        mirror_.SetPlane({{0, 1, 0}, height_}, viewer.GetFinalViewMatrix(), viewer.GetFinalProjectionMatrix());
        refractionMatrix_ = MakeTextureProjection(viewer.GetFinalViewMatrix(), viewer.GetFinalProjectionMatrix());
    }
    isHeightInUse_ |= height == height_;
    if (refracts && !refractionTarget_)
        refractionTarget_ = MakeTextureTarget("water_refract", kRefractionSize, {}, image::PF_D16);
}

void SceneWater::RenderReflection() {
    const DeviceEvent event(u"Water Reflection");
    mirror_.RenderMirror();
}

void SceneWater::RenderRefraction() {
    const DeviceEvent event(u"Water Refraction");
    if (!refractionTarget_ || !refractionTarget_->Apply()) return;
    SetOpaqueStates();
    refractionTarget_->ForceClear();
    RefractionRenderStep().Render({refraction_, *refractionTarget_});
}

void SceneWater::EndViews() {
    count_ = 0;
    for (SceneContext *context : {&mirror_.GetSceneContext(), &refraction_}) {
        if (!context->IsEmpty()) context->Reset();
        context->SetEnvironment(nullptr); // it belongs to the scene
    }
}

} // namespace kivo::render
