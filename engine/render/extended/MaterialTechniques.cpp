#include "engine/render/extended/MaterialTechniques.h"

#include "engine/kvimage/PixelFormats.h"
#include "engine/math3d/CameraMatrices.h"
#include "engine/render/Renderer.h"
#include "engine/render/effect/StatesCache.h"
#include "engine/render/extended/PlanarMirror.h"
#include "engine/render/extended/ScopedRenderTarget.h"
#include "engine/render/pipeline/RenderContext.h"
#include "engine/render/pipeline/RenderMethodEffect.h"
#include "engine/render/pipeline/RenderStep.h"
#include "engine/render/pipeline/SceneContext.h"

namespace kivo::render {

// --- MaterialTechnique

MaterialTechnique::MaterialTechnique(int32_t kind, const char *name, const char *description)
    : ExtTechnique(kind, name, description) {}

MaterialTechnique::~MaterialTechnique() = default;

// The effect is not drawn. It only provides a parameter table for objects and scripts.
bool MaterialTechnique::Init() {
    if (!context_) context_ = std::make_unique<RenderContext>();
    return LoadEffect("common/pipeline/color_grading.fx", "TShader");
}

void MaterialTechnique::Release() {
    context_.reset();
    ExtTechnique::Release();
}

void MaterialTechnique::Draw(const ExtContext &record, SceneContext &scene, const ICameraBase *camera) {
    RenderContext &context = *context_;
    const ITechnique *before = context.GetTechnique();
    context.SetGeometry(*record.geometry);
    context.SetWorldMatrix(record.world);
    context.SetCamera(camera);
    if (const RenderContext *object = record.object; object && object->GetLightUsage()) {
        context.SetLightUsage(object->GetLightUsage(), object->GetLightOrder());
        context.SetDynamicGi(object->GetDynamicGi());
    } else {
        context.SetLightUsage(&scene.GetLightUsage(0), nullptr);
        context.SetDynamicGi({});
    }
    // A shader for instances reads the transform only from an instance, so draw the object as one.
    const InstanceRecord instance{record.world};
    if ((context.GetTechnique() != before || context.HasInstances()) && !context.SetInstances({&instance, 1}))
        context.SetInstances({});
    context.Commit();
}

void MaterialTechnique::EndDraws() {
    context_->SetGeometry({});
    SetOpaqueStates();
}

// --- BloomTechnique

BloomTechnique &BloomTechnique::Instance() {
    static BloomTechnique &technique = *new BloomTechnique;
    return technique;
}

void BloomTechnique::Render(SceneContext &scene) {
    PipelineTargetDesc *target = ScopedRenderTarget::FindInUse("BloomTarget");
    if (!target || !params_) return;
    const ScopedRenderTarget side;
    if (side.BindMask(*target, !scene.GetExtItems(GetKind()).empty())) DrawRecords(scene);
}

void BloomTechnique::DrawRecords(SceneContext &scene) {
    const RenderMethodEffect::Batch batch;
    IParamTable *switched = nullptr;
    for (const ExtContext *record : scene.GetExtItems(GetKind())) {
        const IMaterial *material = record->geometry->GetMaterial();
        IParamTable *table = material ? material->GetParamTable() : nullptr;
        if (!table || (*table)["bloom_switch"].GetType() != ParamValueType::Float) continue;
        if (table != switched) {
            if (switched) switched->DetachValue(bloomSwitch_.get());
            (switched = table)->AttachValue(bloomSwitch_); // overrides what a script has set
        }
        Draw(*record, scene);
    }
    if (switched) switched->DetachValue(bloomSwitch_.get());
    EndDraws();
}

// --- ReflectTechnique

ReflectTechnique &ReflectTechnique::Instance() {
    static ReflectTechnique &technique = *new ReflectTechnique;
    return technique;
}

math3d::Matrix ReflectTechnique::BuildReflectMatrix(float height) {
    return math3d::MakeReflection({{0, 1, 0}, height});
}

void ReflectTechnique::UpdateReflectCamera(const math3d::Matrix &view, float height, const math3d::Matrix &projection) {
    camera_.SetViewMatrix(Product(BuildReflectMatrix(height_ = height), view));
    camera_.SetProjectionMatrix(projection);
    RenderMethodEffect::Instance().ForgetLastTechnique();
}

void ReflectTechnique::Release() {
    count_ = 0;
    OnFrameEnd();
    target_.reset();
    MaterialTechnique::Release();
}

bool ReflectTechnique::BindTarget() {
    TextureSize size;
    Renderer::Instance().GetBackBufferSize(size.width, size.height);
    size = {std::max(size.width / 4, 1), std::max(size.height / 4, 1)};
    if (!target_ || target_->GetSize() != size) {
        count_ = 0;
        target_.reset();
        target_ = MakeTextureTarget("scene_reflect_texture", size, {}, image::PF_D24S8);
    }
    if (!target_ || !target_->Apply()) return false;
    SetOpaqueStates();
    target_->ForceClear();
    return true;
}

void ReflectTechnique::Render(SceneContext &scene) {
    const std::span<ExtContext *const> records = scene.GetExtItems(GetKind());
    const ICameraBase *viewer = scene.GetCamera();
    if (records.empty() || !viewer || !params_) return;
    count_ += records.size();
    g_frameParams.reflectionMap = nullptr; // must not be read while it is drawn
    const ScopedRenderTarget side;
    if (!BindTarget()) return;

    const RenderMethodEffect::MirrorScope mirrored;
    const RenderMethodEffect::Batch batch;
    for (bool isFirst = true; const ExtContext *record : records) {
        if (!record->geometry->GetMaterial()) continue;
        if (const float height = record->world.m[3][1]; std::exchange(isFirst, false) || height != height_)
            UpdateReflectCamera(viewer->GetFinalViewMatrix(), height, viewer->GetFinalProjectionMatrix());
        Draw(*record, scene, &camera_);
    }
    EndDraws();
}

// Sets the map only now, because the frame's other views may have no objects, and must not remove the picture.
void ReflectTechnique::OnFrameEnd() {
    if (!params_) return;
    g_frameParams.reflectionMap = std::exchange(count_, 0) && target_ ? target_->GetTexture() : nullptr;
    g_frameParams.reflectionHeight = height_;
}

} // namespace kivo::render
