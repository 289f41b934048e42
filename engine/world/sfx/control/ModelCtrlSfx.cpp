#include "engine/world/sfx/control/ModelCtrlSfx.h"

#include "engine/world/sfx/models/SfxModels.h"

namespace kivo::world {

using render::IMaterial;
using render::IMaterialGroup;

void ModelCtrlSfx::OnStateChanged(SfxState) {
    if (!IsPlaying()) DetachTargets();
}

Model *ModelCtrlSfx::FindHost() {
    host_.Watch(Model::Of(GetParentModel()));
    return host_.Get();
}

bool ModelCtrlSfx::Claim(ISpaceObject &object) {
    if (const auto known = claims_.find(&object); known != claims_.end() && known->second.object) return false;
    // Every now and then, remove the entries of objects that are gone.
    if (claims_.size() % 64 == 63) std::erase_if(claims_, [](const auto &entry) { return !entry.second.object; });
    Claimed &claim = claims_.try_emplace(&object, *this).first->second;
    claim.object.Watch(&object);
    if (Model *model = Model::Of(&object)) claim.materialOverrides = FindMaterialOverrides(GetEffectMaterials(*model));
    return true;
}

void ModelCtrlSfx::RestoreAll() {
    for (auto &[key, claim] : claims_) claim.object.Drop();
    claims_.clear();
}

void ModelCtrlSfx::ResetLayer(Model &model) {
    IMaterialGroup &materials = model.GetMaterialGroup(); // not GetEffectMaterials: waiting tints would only be lost
    if (!materials.IsCopyEnabled()) return;
    render::IMaterialController &layer = *materials.GetController(IMaterialGroup::kEffectController);
    const std::vector<MaterialOverride> &looks = claims_.at(&model).materialOverrides;
    if (looks.empty()) return layer.Reset();
    materials.Change([&] {
        layer.Reset();
        SetMaterialOverrides(materials, looks);
    });
}

// Applies the layers as they are: what changes was set by a script. While another effect controls the materials, that
// effect has already found these values, and keeps them.
std::vector<ModelCtrlSfx::MaterialOverride> ModelCtrlSfx::FindMaterialOverrides(IMaterialGroup &materials) {
    std::vector<MaterialOverride> looks;
    if (!materials.IsChanged()) return looks;
    const auto read = [&](int32_t index) {
        MaterialOverride look = {index, materials.GetMaterial(index)->GetTransparentMode(), 0};
        materials.GetMaterial(index)->GetAlpha(look.alpha);
        return look;
    };
    for (int32_t i = 0; i < materials.GetMaterialCount(); ++i) looks.push_back(read(i));
    materials.Change([&] {
        render::IMaterialController &layer = *materials.GetController(IMaterialGroup::kEffectController);
        layer.SetTransparentMode(layer.GetTransparentMode());
        layer.SetAlpha(layer.GetAlpha());
        std::erase_if(looks, [&](const MaterialOverride &look) {
            const MaterialOverride now = read(look.material);
            return now.mode == look.mode && now.alpha == look.alpha;
        });
        SetMaterialOverrides(materials, looks);
    });
    return looks;
}

void ModelCtrlSfx::SetMaterialOverrides(IMaterialGroup &materials, std::span<const MaterialOverride> looks) {
    for (const auto &[index, mode, alpha] : looks) {
        if (IMaterial *material = materials.GetMaterial(index)) {
            material->SetTransparentMode(mode);
            material->SetAlpha(alpha);
        }
    }
}

} // namespace kivo::world
