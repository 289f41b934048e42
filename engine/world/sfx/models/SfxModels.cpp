#include "engine/world/sfx/models/SfxModels.h"

#include "engine/render/extended/IExtTechnique.h"
#include "engine/world/sfx/SfxBase.h"
#include "engine/world/sfx/ShaderParamSet.h"
#include "engine/world/sfx/control/MtlCtrlSfx.h"
#include "engine/world/sfx/data/SfxBaseData.h"

namespace kivo::world {

bool AddHidden(SfxBase &effect, IVisibleObject *object) {
    if (!object) return false;
    ISpaceNode *node = effect.GetSpaceNode() ? effect.GetSpaceNode()->AddChild(object, false) : nullptr;
    if (!node) {
        SafeReleaseWithChildren(*object);
        return false;
    }
    node->SetInheritFlags(node->GetInheritFlags() & ~Inherit::kVisible);
    object->SetVisible(false);
    return true;
}

render::IMaterialGroup &GetEffectMaterials(Model &model) {
    MtlCtrlSfx::ApplyTints(model);
    return model.GetMaterialGroup();
}

void SetEffectMode(Model &model, int32_t transparentMode) {
    const auto mode = render::TransparentMode(transparentMode);
    if (render::IMaterialController &layer = GetEffectLayer(model); layer.GetTransparentMode() != mode)
        layer.SetTransparentMode(mode);
}

void SetEffectAlpha(Model &model, float alpha) {
    alpha = alpha > 0 ? std::min(alpha, 1.f) : 0;
    if (render::IMaterialController &layer = GetEffectLayer(model); layer.GetAlpha() != alpha) layer.SetAlpha(alpha);
}

int32_t CheckExtTechnique(int32_t kind, const SfxBase &effect) {
    if (kind <= render::ext::Glow) return std::max(kind, 0);
    common::LogError("not support ext technique in %s : %s", effect.GetResName().c_str(),
                     effect.GetRecord().name.c_str());
    return 0;
}

void ApplyToExtTechnique(Model &model, int32_t kind, const ShaderParamSet &params, double time) {
    if (render::IParamTable *values = kind != 0 ? model.SetExtTechniqueVar(kind) : nullptr)
        params.ApplyToMaterial(time, *values);
}

void ForEachTexTrans(Model &model, const std::function<void(render::IMaterialTexTrans &)> &visit) {
    render::IMaterialGroup &materials = model.GetMaterialGroup();
    for (int32_t i = 0; i < materials.GetMaterialCount(); ++i) {
        for (uint32_t stage = 0; stage < render::IMaterial::kTexTransStages; ++stage) {
            const render::IMaterialTexTrans *shared = materials.GetMaterial(i)->GetTexTrans(stage);
            if (!shared || !shared->IsAnimated()) continue;
            materials.EnableCopy();
            if (render::IMaterialTexTrans *own = materials.GetMaterial(i)->GetTexTrans(stage)) visit(*own);
        }
    }
}

} // namespace kivo::world
