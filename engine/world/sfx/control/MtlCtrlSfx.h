#pragma once

#include "engine/render/effect/ITechnique.h"
#include "engine/world/sfx/control/ModelCtrlSfx.h"

namespace kivo::world {

// Tints and fades the model above it and all models below that one. Can also give the model a glow or a halo.
class MtlCtrlSfx final : public ModelCtrlSfx {
public:
    MtlCtrlSfx() : ModelCtrlSfx(SfxType::MtlCtrl) {}

    // Applies the newest collected tint that covers the model. Called when another effect is about to change its
    // materials. Hot path.
    static void ApplyTints(Model &model);
    // Applies the tints to all other models. Called once a frame, after all effects have been updated.
    static void FinishTints();

    bool InitFromData(const SfxBaseData &record, int level) override;
    void ReleaseResources() override;
    // Has an effect only if the record asks for a glow.
    void EnableGlowCtrl(bool enable) { glows_ = enable; }

private:
    void AdvanceTime() override;
    void Restore(ISpaceObject &object) override;
    void RecordTint(Model &host);
    static void ApplyTintsBelow(const ISpaceNode &node); // includes the node's own object
    void Tint(Model &model, math3d::Color32 color);
    void ApplyGlowAndHalo(Model &model, float time) const;

    render::TechniquePtr technique_;
    const Model *glowing_ = nullptr; // model whose glow and halo it controls; only compared
    bool glows_ = true;
};

} // namespace kivo::world
