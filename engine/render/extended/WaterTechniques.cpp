#include "engine/render/extended/WaterTechniques.h"

#include "engine/render/Renderer.h"
#include "engine/render/effect/ParamTable.h"
#include "engine/render/effect/StatesCache.h"
#include "engine/render/extended/SceneWater.h"
#include "engine/render/pipeline/RenderContext.h"

namespace kivo::render {

using math3d::Matrix;

namespace {

constexpr const char *kEffect = "common/shader/Water.fx";
enum Stage : uint32_t { kNormalMap1, kReflection, kRefraction, kDetails, kNormalMap2 };

constexpr std::pair<const char *, float> kDefaults[] = {
    {"DetailScale", 1}, {"DetailBump", 8}, {"ReflectionBump", -100}, {"RefractionBump", 60}};

std::unique_ptr<IRenderContext> MakeSurface() {
    auto water = std::make_unique<RenderContext>();
    water->SetSortLayer(layer::Transparent);
    return water;
}

void SetProduct(IParamTable &values, const char *name, const Matrix &first, const Matrix &second) {
    values.SetMatrix(name, Product(first, second).m[0]);
}

} // namespace

// --- SimpleWaterTechnique

SimpleWaterTechnique &SimpleWaterTechnique::Instance() {
    static SimpleWaterTechnique &technique = *new SimpleWaterTechnique;
    return technique;
}

std::unique_ptr<IRenderContext> SimpleWaterTechnique::CreateWaterMaterial() {
    std::unique_ptr<IRenderContext> water = MakeSurface();
    water->SetBlendStatesShared(StatesCache::Instance().GetBlendPreset(BlendPreset::Alpha));
    return water;
}

void SimpleWaterTechnique::PrepareDraw(IRenderContext &water, ISceneContext &) {
    if (water.GetMaterial()) return;
    Renderer &renderer = Renderer::Instance();
    if (!technique_) {
        technique_ = renderer.GetSimpleTechnique(SimplePosition::WorldInFog, SimpleColor::TextureOverVertex);
        technique_->SetName("simple_water_tech");
    }
    water.SetMaterial(renderer.CreateMaterialFromTechnique(*technique_).get());
}

// --- AdvancedWaterTechnique: creation and release

AdvancedWaterTechnique &AdvancedWaterTechnique::Instance() {
    static AdvancedWaterTechnique &technique = *new AdvancedWaterTechnique;
    return technique;
}

AdvancedWaterTechnique::AdvancedWaterTechnique() : ExtTechnique(ext::AdvancedWater, "<AdvancedWater>", "高级水") {
    requirements_ = {.textureUnits = 5, .userClipPlanes = 1, .textureBlendStages = 5};
}

AdvancedWaterTechnique::~AdvancedWaterTechnique() = default;

bool AdvancedWaterTechnique::Init() {
    if (params_) return true;
    Renderer &renderer = Renderer::Instance();
    normalMap1_ = renderer.CreateTexture("common/textures/WaterNormalMap1.tga");
    normalMap2_ = renderer.CreateTexture("common/textures/WaterNormalMap2.tga");
    details_ = renderer.CreateTexture("common/textures/WaterDetails.tga");
    technique_ = renderer.CreateTechniqueByFile(kEffect, "Water_NoRefraction");
    params_ = ParamTable::Create();
    params_->AddParam({.name = "RefractionEnabled", .type = ParamValueType::Bool});
    for (const auto &[name, value] : kDefaults) {
        params_->AddParam({.name = name, .type = ParamValueType::Float});
        params_->SetFloat(name, value);
    }
    return true;
}

void AdvancedWaterTechnique::Release() {
    scenes_.clear();
    technique_.reset();
    for (TexturePtr *texture : {&normalMap1_, &normalMap2_, &details_}) texture->reset();
    refracts_ = false;
    ExtTechnique::Release();
}

bool AdvancedWaterTechnique::OnDeviceReset() {
    for (const auto &water : scenes_) water->GetMirror().SetQuality(water->GetMirror().GetQuality());
    return true;
}

// The names are misspelled, but effects of games use them like this.
void AdvancedWaterTechnique::UpdateRefractionMode() {
    bool wanted = refracts_;
    params_->GetBool("RefractionEnabled", wanted);
    if (std::exchange(refracts_, wanted) == wanted) return;
    technique_ = Renderer::Instance().CreateTechniqueByFile(kEffect, wanted ? "Water_Refracton" : "Water_NoRefracton");
}

// --- Surfaces

std::unique_ptr<IRenderContext> AdvancedWaterTechnique::CreateWaterMaterial() {
    UpdateRefractionMode();
    const MaterialPtr material = Renderer::Instance().CreateMaterialFromTechnique(*technique_);
    CopyBumpParams(*material->GetParamTable());
    std::unique_ptr<IRenderContext> water = MakeSurface();
    water->SetMaterial(material.get());
    water->SetTexture(kNormalMap1, normalMap1_.get());
    water->SetTexture(kDetails, details_.get());
    water->SetTexture(kNormalMap2, normalMap2_.get());
    return water;
}

void AdvancedWaterTechnique::CopyBumpParams(IParamTable &values) const {
    for (const char *name : {"DetailScale", "DetailBump"}) values[name].Assign((*params_)[name]);
    for (const char *name : {"ReflectionBump", "RefractionBump"}) {
        float bump = 0;
        params_->GetFloat(name, bump);
        values.SetVector3(name, std::array{bump, bump, 1.f}.data());
    }
}

void AdvancedWaterTechnique::PrepareDraw(IRenderContext &surface, ISceneContext &scene) {
    const ICameraBase *viewer = scene.GetCamera();
    if (!viewer || !params_) return;
    SceneWater &water = GetSceneWater(static_cast<SceneContext &>(scene));
    Matrix lowered = static_cast<RenderContext &>(surface).GetTransform().world;
    water.AddSurface(lowered.m[3][1], *viewer, refracts_);
    surface.SetTexture(kReflection, water.GetMirror().GetReflectionTexture());
    surface.SetTexture(kRefraction, water.GetRefractionTexture());

    IParamTable *values = surface.GetMaterial() ? surface.GetMaterial()->GetParamTable() : nullptr;
    if (!values) return;
    lowered.m[3][1] -= water.GetHeight();
    SetProduct(*values, "reflection_matrix", lowered, water.GetMirror().GetTextureMatrix());
    SetProduct(*values, "refraction_matrix", lowered, water.GetRefractionMatrix());
    const math3d::Vector3 eye = Transformed(viewer->GetWorldMatrix().GetRow(3), Inverted(lowered));
    values->SetVector4("camera_and_water", std::array{eye.x, eye.y, eye.z, water.GetHeight()}.data());
}

// --- Scenes

SceneWater *AdvancedWaterTechnique::Find(const ISceneContext &scene) const {
    const auto found = std::ranges::find(scenes_, static_cast<const SceneContext *>(&scene), &SceneWater::GetScene);
    return found != scenes_.end() ? found->get() : nullptr;
}

SceneWater &AdvancedWaterTechnique::GetSceneWater(SceneContext &scene) {
    UpdateRefractionMode();
    SceneWater *water = Find(scene);
    return water ? *water : *scenes_.emplace_back(std::make_unique<SceneWater>(scene));
}

int32_t AdvancedWaterTechnique::CountOwnObjects(const SceneContext &scene) const {
    const SceneWater *water = Find(scene);
    return water ? water->GetCount() : 0;
}

ISceneContext *AdvancedWaterTechnique::GetReflectionContext(const ISceneContext &scene) {
    SceneWater *water = Find(scene);
    return water ? &water->GetMirror().GetSceneContext() : nullptr;
}

ISceneContext *AdvancedWaterTechnique::GetRefractionContext(const ISceneContext &scene) {
    SceneWater *water = Find(scene);
    return water ? &water->GetRefractionContext() : nullptr;
}

void AdvancedWaterTechnique::Render(SceneContext &scene) {
    SceneWater *water = Find(scene);
    if (!water || !water->GetCount()) return;
    water->RenderReflection();
    if (refracts_) water->RenderRefraction();
}

void AdvancedWaterTechnique::OnViewsEnd() {
    std::erase_if(scenes_, [](const auto &water) { return !water->GetScene(); });
    for (const auto &water : scenes_) water->EndViews();
}

} // namespace kivo::render
