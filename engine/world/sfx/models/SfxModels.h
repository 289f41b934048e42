#pragma once

#include "engine/render/material/IMaterialGroup.h"
#include "engine/world/model/Model.h"

// Helpers for effects that show or control models. Main thread only.

namespace kivo::world {

class SfxBase;
class ShaderParamSet;

// Adds the object below the effect's node. It stays hidden until the effect shows it. False for null, or if the node
// refuses the object, which destroys it.
bool AddHidden(SfxBase &effect, IVisibleObject *object);
// Does nothing for null. Hot path.
inline void Show(IVisibleObject *object, bool visible) {
    if (object && object->IsVisible() != visible) object->SetVisible(visible);
}

// The materials of a model that an effect is about to change. Applies the tints of earlier effects first. Hot path.
render::IMaterialGroup &GetEffectMaterials(Model &model);
// The layer of these materials that belongs to effects.
inline render::IMaterialController &GetEffectLayer(Model &model) {
    return *GetEffectMaterials(model).GetController(render::IMaterialGroup::kEffectController);
}
// Set a value on that layer. Mode 0 is the material's own. Cheap if nothing changes. Hot path.
void SetEffectMode(Model &model, int32_t transparentMode);
void SetEffectAlpha(Model &model, float alpha);

// The extended technique that a record asks for, or 0. Effects only support the glow; anything else is logged as an
// error.
int32_t CheckExtTechnique(int32_t kind, const SfxBase &effect);
void ApplyToExtTechnique(Model &model, int32_t kind, const ShaderParamSet &params, double time);

// Visits the texture animations of a model's materials. If there are any, the model gets materials of its own.
void ForEachTexTrans(Model &model, const std::function<void(render::IMaterialTexTrans &)> &visit);

} // namespace kivo::world
