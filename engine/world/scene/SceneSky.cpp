// A scene's sky and background, and the shader macros that it gives to its models.
#include "engine/terrain/ITerrain.h"
#include "engine/world/mesh/IMeshData.h"
#include "engine/world/model/Model.h"
#include "engine/world/model/SkyBox.h"
#include "engine/world/objects/IObjectMgr.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/scene/SceneBackground.h"
#include "engine/world/vegetation/VegetationMgr.h"
#include "engine/world/vegetation/VegetationSet.h"

namespace kivo::world {

void Scene::SetMacros(std::span<const SceneMacro> macros) {
    if (macros.empty()) return;
    for (const SceneMacro &macro : std::vector(macros.begin(), macros.end())) {
        const auto known = std::ranges::find(macros_, macro.name, &SceneMacro::name);
        (known == macros_.end() ? macros_.emplace_back() : *known) = macro;
    }
    ObjectQuery apply([&](ISpaceObject &model, int) { ApplyMacros(static_cast<IModel &>(model)); });
    if (IObjectMgr *models = GetObjectMgr(TypeId::kModel)) models->QueryObjects(apply);
    for (VegetationSet *plants : GetVegetation().GetSets()) plants->TakeMacros(*this);
    if (terrain_) terrain_->SetMacros(macros_);
    if (sky_) ApplyMacros(*sky_->GetModel());
}

// Each kind of fog has a formula of its own, and would read another's numbers as something else.
static const char *GetFogType(int32_t mode) {
    switch (mode) {
    case FogDesc::kExponential:
        return "FOG_TYPE_EXP";
    case FogDesc::kExponentialSquared:
        return "FOG_TYPE_EXP2";
    case FogDesc::kHeight:
        return "FOG_TYPE_HEIGHT";
    default:
        return "FOG_TYPE_LINEAR";
    }
}

void Scene::SelectFogShaders(int32_t modeBefore) {
    const std::string type = GetFogType(environment_.fog.mode);
    if (type == GetFogType(modeBefore)) return;
    const SceneMacro macro = {"FOG_TYPE", type};
    SetMacros({&macro, 1});
}

void Scene::ApplyMacros(IModel &model) const {
    for (const SceneMacro &macro : macros_) model.SetMacro(macro.name.c_str(), macro.value.c_str());
}

bool Scene::SetSkyBox(const char *path) {
    if (!path || !*path) return false;
    sky_.reset();
    auto sky = std::make_unique<SkyBox>();
    if (!sky->LoadMesh(path)) return false;
    sky_ = std::move(sky);
    ApplyMacros(*sky_->GetModel());
    return true;
}

const char *Scene::GetSkyBoxFile() const {
    return sky_ ? sky_->GetModel()->GetMeshData(0)->GetName().c_str() : nullptr;
}

render::IMaterial *Scene::GetSkyMaterial(uint32_t submesh) const { return sky_ ? sky_->GetMaterial(submesh) : nullptr; }

bool Scene::SetBackground(const char *first, const char *second, float mix) {
    return background_->Set(first, second, mix);
}

const char *Scene::GetBackgroundPath() const { return background_->GetPath().c_str(); }

void Scene::SetBackgroundVisible(bool visible) { background_->isVisible = visible; }

} // namespace kivo::world
