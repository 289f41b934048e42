#include "engine/world/sfx/control/ShaderCtrlSfx.h"

#include "engine/render/extended/IExtTechnique.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/data/ControlFxData.h"
#include "engine/world/sfx/models/SfxModels.h"

namespace kivo::world {

using Record = ShaderCtrlFxData;

bool ShaderCtrlSfx::InitFromData(const SfxBaseData &base, int level) {
    if (!ModelCtrlSfx::InitFromData(base, level)) return false;
    const Record &record = GetRecord<Record>();
    main_.materials.Init(record.shaderComponent);
    main_.extTechnique.Init(record.modelPostProcessComponent);
    fading_.materials.Init(record.shaderSmoothComponent);
    fading_.extTechnique.Init(record.postProcessSmoothComponent);
    fade_.SetLength(record.smoothShutdownTime);
    if (record.postProcessKind == render::ext::Bloom || record.postProcessKind == render::ext::Reflect)
        extKind_ = record.postProcessKind;
    return true;
}

void ShaderCtrlSfx::ReleaseResources() {
    ModelCtrlSfx::ReleaseResources();
    main_ = {};
    fading_ = {};
}

// --- Life cycle

void ShaderCtrlSfx::Restart() {
    ModelCtrlSfx::Restart();
    fade_.Reset();
}

void ShaderCtrlSfx::OnStateChanged(SfxState old) {
    ModelCtrlSfx::OnStateChanged(old);
    fade_.OnStateChanged(*this);
}

void ShaderCtrlSfx::AdvanceTime() {
    ModelCtrlSfx::AdvanceTime();
    fade_.Step(*this);
    const bool keepsValues = state_ == SfxState::Shutdown && !GetRecord<Record>().isParamRestore;
    Model *model = IsPlaying() || keepsValues ? FindHost() : nullptr;
    if (!model || !model->IsPresent()) return;

    // Once the fade has begun, keep using its parameters, even in the last frame.
    const bool isFading = fade_.GetShare() > 0;
    Params &params = isFading ? fading_ : main_;
    const double time = isFading ? fade_.GetShare() : LifeFraction();
    top_ = model;
    ApplyToModel(*model, params, time);
    ApplyBelow(*model->GetSpaceNode(), params, time);
}

// --- The models

bool ShaderCtrlSfx::HasExtTechnique(const Model &model) const {
    return extKind_ != 0 && (&model == top_ || GetRecord<Record>().postProcessAffectChild);
}

void ShaderCtrlSfx::ApplyToModel(Model &model, Params &params, double time) {
    const Record &record = GetRecord<Record>();
    if (Claim(model) && HasExtTechnique(model) && record.postProcessActiveCtrl) model.ShowExtTechnique(extKind_, true);
    if (record.technique) GetEffectLayer(model).SetTechnique(record.technique.get());
    if (record.transparentMode != 0) SetEffectMode(model, record.transparentMode);
    params.materials.ApplyToLayer(time, GetEffectMaterials(model), alphaPercent_);
    if (render::IParamTable *values = HasExtTechnique(model) ? model.SetExtTechniqueVar(extKind_) : nullptr)
        params.extTechnique.ApplyToMaterial(time, *values);
}

void ShaderCtrlSfx::ApplyBelow(const ISpaceNode &node, Params &params, double time) {
    for (uint32_t i = 0; const ISpaceNode *child = node.GetChild(i); ++i) {
        if (ISfxBase *effect = AsSfx(child->GetObject())) {
            if (effect == root_ || !GetRecord<Record>().alphaAffectSubsfx) continue;
            Claim(*effect);
            params.materials.ApplyAlphaToSfx(time, *effect);
            continue;
        }
        Model *model = Model::Of(child->GetObject());
        if (model && !(child->GetInheritFlags() & Inherit::kMaterialControl)) continue;
        if (model && model->IsPresent()) ApplyToModel(*model, params, time);
        ApplyBelow(*child, params, time);
    }
}

void ShaderCtrlSfx::Restore(ISpaceObject &object) {
    const Record &record = GetRecord<Record>();
    for (Params *params : {&main_, &fading_}) params->materials.InvalidateLayers();
    if (!record.isParamRestore) return;
    if (ISfxBase *effect = AsSfx(&object)) {
        for (const Params *params : {&main_, &fading_}) params->materials.ResetSfxAlpha(*effect);
        return;
    }
    Model &model = *Model::Of(&object);
    ResetLayer(model);
    if (HasExtTechnique(model) && record.postProcessActiveCtrl) model.ShowExtTechnique(extKind_, false);
}

} // namespace kivo::world
