#pragma once

#include "engine/render/material/IMaterialGroup.h"
#include "engine/world/model/Model.h"

// What effects do to the models that they show or control. Main thread only.

namespace kivo::world {

class SfxBase;
class ShaderParamSet;

// Hangs the object below the effect's node, hidden: only the effect shows it. False for null, and when the node refuses
// it, which destroys it.
bool AddHidden(SfxBase &effect, IVisibleObject *object);
// Null is nothing. Hot.
inline void Show(IVisibleObject *object, bool visible) {
    if (object && object->IsVisible() != visible) object->SetVisible(visible);
}

// A model's materials, for an effect that changes them: they have the tints of the effects before it. Hot.
render::IMaterialGroup &GetEffectMaterials(Model &model);
// The layer of them that is the effects'.
inline render::IMaterialController &GetEffectLayer(Model &model) {
    return *GetEffectMaterials(model).GetController(render::IMaterialGroup::kEffectController);
}
// On that layer; mode 0 is the material's own. What is unchanged costs a comparison. Hot.
void SetEffectMode(Model &model, int32_t transparentMode);
void SetEffectAlpha(Model &model, float alpha);

// The extended technique that a record may give its models, or 0; any but the glow is refused in the log.
int32_t CheckExtTechnique(int32_t kind, const SfxBase &effect);
void ApplyToExtTechnique(Model &model, int32_t kind, const ShaderParamSet &params, double time);

// The moving texture coordinates of its materials, which become its own if there are any.
void ForEachTexTrans(Model &model, const std::function<void(render::IMaterialTexTrans &)> &visit);

} // namespace kivo::world
