/*
 * Holds and changes how a scene looks: fog, sky box, shader macros, and a blend from one
 * environment to another. Step drives the blend, which is dropped once its own step reports that
 * it has ended. A change of the fog's mode goes through SelectFogShaders into SetMacros, which
 * stores the macros and hands them to models, plants, terrain and sky. The stored list also serves
 * whatever joins later, such as a new sky box.
 */
#include "engine/world/scene/SceneLook.h"

#include "engine/terrain/ITerrain.h"
#include "engine/world/mesh/IMeshData.h"
#include "engine/world/model/Model.h"
#include "engine/world/model/SkyBox.h"
#include "engine/world/objects/IObjectMgr.h"
#include "engine/world/scene/EnvBlend.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/scene/SceneBackground.h"
#include "engine/world/scene/ScenePostProcess.h"
#include "engine/world/vegetation/VegetationMgr.h"
#include "engine/world/vegetation/VegetationSet.h"

namespace kivo::world {

SceneLook::SceneLook(Scene &scene)
    : scene_(scene), background_(std::make_unique<SceneBackground>()),
      postProcess_(std::make_unique<ScenePostProcess>()) {}

SceneLook::~SceneLook() = default;

void SceneLook::SetFog(const FogDesc &fog) {
    const int32_t modeBefore = std::exchange(environment.fog, fog).mode;
    SelectFogShaders(modeBefore);
}

void SceneLook::SetFogParams(const FogParams &params) {
    // Otherwise, the next step of a running blend could overwrite the fog that is set here.
    if (blend_) blend_->StopFog();
    FogDesc fog = {.mode = params.mode,
                   .type = params.type,
                   .color = ColorTransition(params.color),
                   .density = params.density,
                   .shaderDensity = params.shaderDensity,
                   .end = params.end,
                   .custom1 = params.custom1};
    fog.start.SetTarget(params.start);
    fog.custom0.SetTarget(params.custom0);
    SetFog(fog);
}

// Each type of fog has its own formula, and would misinterpret the values of another type.
static const char *GetFogType(int32_t mode) {
    switch (mode) {
    case FogDesc::kExponential:
        return "FOG_TYPE_EXP";
    case FogDesc::kExponentialSquared:
        return "FOG_TYPE_EXP2";
    case FogDesc::kHeight:
        return "FOG_TYPE_HEIGHT";
    // Linear fog and no fog share these shaders.
    default:
        return "FOG_TYPE_LINEAR";
    }
}

void SceneLook::SelectFogShaders(int32_t modeBefore) {
    const std::string type = GetFogType(environment.fog.mode);
    // The shader types are compared, not the modes: going from kNone to kLinear changes nothing
    // here, which saves a pass over all models.
    if (type == GetFogType(modeBefore)) return;
    const SceneMacro macro = {"FOG_TYPE", type};
    SetMacros({&macro, 1});
}

void SceneLook::Blend(const utils::XmlDoc &target, const EnvBlendOptions &options) {
    const double now = scene_.GetClock();
    blend_ = std::make_unique<EnvBlend>(scene_, target, options, now);
    // The first step runs at once, so the blend shows without waiting for the next Step, and one
    // that ends immediately is not kept.
    if (!blend_->Step(now)) blend_.reset();
}

void SceneLook::EndBlend() {
    blend_.reset();
    // A blend that is cut off halfway through a fade may leave a share such as 0.4, and the fog
    // would stay thin.
    environment.fog.share = 1;
}

void SceneLook::Step(double now) {
    if (blend_ && !blend_->Step(now)) blend_.reset();
    environment.ambientColor.Advance(now);
}

void SceneLook::Raise(float height) {
    environment.fog.Raise(height);
    // The blend has fog heights of its own, which must move too.
    if (blend_) blend_->RaiseFog(height);
}

void SceneLook::SetMacros(std::span<const SceneMacro> macros) {
    if (macros.empty()) return;
    // Works on a copy, because the caller may pass the result of GetMacros, and adding to
    // `macros_` could then move the memory that the span points to.
    for (const SceneMacro &macro : std::vector(macros.begin(), macros.end())) {
        const auto known = std::ranges::find(macros_, macro.name, &SceneMacro::name);
        (known == macros_.end() ? macros_.emplace_back() : *known) = macro;
    }
    // The list must be complete by now, since ApplyMacros sets all stored macros and not just the
    // new ones.
    ObjectQuery apply([&](ISpaceObject &model, int) { ApplyMacros(static_cast<IModel &>(model)); });
    if (IObjectMgr *models = scene_.GetObjectMgr(TypeId::kModel)) models->QueryObjects(apply);
    for (VegetationSet *plants : scene_.GetVegetation().GetSets()) plants->TakeMacros(scene_);
    if (terrain::ITerrain *terrain = scene_.GetTerrain()) terrain->SetMacros(macros_);
    if (sky_) ApplyMacros(*sky_->GetModel());
}

void SceneLook::ApplyMacros(IModel &model) const {
    for (const SceneMacro &macro : macros_) model.SetMacro(macro.name.c_str(), macro.value.c_str());
}

bool SceneLook::SetSkyBox(const char *path) {
    if (!path || !*path) return false;
    // The old sky goes before the new one loads, so a failed load leaves the scene without a sky.
    // An empty path returns earlier and keeps the old one.
    sky_.reset();
    auto sky = std::make_unique<SkyBox>();
    if (!sky->LoadMesh(path)) return false;
    sky_ = std::move(sky);
    // The new model has missed all earlier calls of SetMacros.
    ApplyMacros(*sky_->GetModel());
    return true;
}

void SceneLook::RemoveSkyBox() { sky_.reset(); }

const char *SceneLook::GetSkyBoxFile() const {
    return sky_ ? sky_->GetModel()->GetMeshData(0)->GetName().c_str() : nullptr;
}

render::IMaterial *SceneLook::GetSkyMaterial(uint32_t submesh) const {
    return sky_ ? sky_->GetMaterial(submesh) : nullptr;
}

} // namespace kivo::world
