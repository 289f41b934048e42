#pragma once

#include "engine/world/sfx/EndFade.h"
#include "engine/world/sfx/ShaderParamSet.h"
#include "engine/world/sfx/control/ModelCtrlSfx.h"

namespace kivo::world {

// Animates the shader parameters of the model above it, and of the models below that one which inherit material
// control. Can also animate the alpha of the effects they carry. While fading out it uses a second set of parameters.
class ShaderCtrlSfx final : public ModelCtrlSfx {
public:
    ShaderCtrlSfx() : ModelCtrlSfx(SfxType::ShaderCtrl) {}

    bool InitFromData(const SfxBaseData &record, int level) override;
    void ReleaseResources() override;
    void Restart() override;

private:
    struct Params {
        ShaderParamSet materials, extTechnique;
    };

    void AdvanceTime() override;
    void OnStateChanged(SfxState old) override;
    bool CanFinish() const override { return !fade_.IsRunning(); }
    void Restore(ISpaceObject &object) override;

    bool HasExtTechnique(const Model &model) const;
    void ApplyToModel(Model &model, Params &params, double time);
    void ApplyBelow(const ISpaceNode &node, Params &params, double time);

    Params main_, fading_;
    EndFade fade_;
    const Model *top_ = nullptr; // the model above the effect; only compared
    int32_t extKind_ = 0;        // 0: none
};

} // namespace kivo::world
