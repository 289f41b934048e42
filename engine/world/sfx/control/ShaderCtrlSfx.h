#pragma once

#include "engine/world/sfx/EndFade.h"
#include "engine/world/sfx/ShaderParamSet.h"
#include "engine/world/sfx/control/ModelCtrlSfx.h"

namespace kivo::world {

// Animates the shader parameters of its model and of the models below that inherit material control, and with them the
// alpha of the effects that they carry. A second set of parameters takes over while it fades out.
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
    const Model *top_ = nullptr; // the one that it hangs under; never followed
    int32_t extKind_ = 0;        // 0: none
};

} // namespace kivo::world
