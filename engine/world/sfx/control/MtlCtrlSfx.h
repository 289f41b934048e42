#pragma once

#include "engine/render/effect/ITechnique.h"
#include "engine/world/sfx/control/ModelCtrlSfx.h"

namespace kivo::world {

// Tints and fades its model and all models below that, and lets it glow or gives it a halo.
class MtlCtrlSfx final : public ModelCtrlSfx {
public:
    MtlCtrlSfx() : ModelCtrlSfx(SfxType::MtlCtrl) {}

    // Tints are only noted. A model gets the newest above it as soon as another effect turns to its materials. Hot.
    static void ApplyTints(Model &model);
    // All other models get theirs here, once a frame, after all effects have been updated.
    static void FinishTints();

    bool InitFromData(const SfxBaseData &record, int level) override;
    void ReleaseResources() override;
    // Counts where the record asks for a glow.
    void EnableGlowCtrl(bool enable) { glows_ = enable; }

private:
    void AdvanceTime() override;
    void Restore(ISpaceObject &object) override;
    void NoteTint(Model &host);
    static void ApplyTintsBelow(const ISpaceNode &node); // and to the node's own object
    void Tint(Model &model, math3d::Color32 color);
    void ApplyGlowAndHalo(Model &model, float time) const;

    render::TechniquePtr technique_;
    const Model *glowing_ = nullptr; // the one whose glow and halo it steers; never followed
    bool glows_ = true;
};

} // namespace kivo::world
