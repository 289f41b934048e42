#pragma once

#include "engine/render/material/ITechnique.h"
#include "engine/world/sfx/control/ModelCtrlSfx.h"

namespace kivo::world {

// Tints and fades its model and all models below that, and lets it glow or gives it a halo.
class MtlCtrlSfx final : public ModelCtrlSfx {
public:
    MtlCtrlSfx() : ModelCtrlSfx(SfxType::MtlCtrl) {}

    // Once a frame, after all effects have been updated: those tints that have waited.
    static void ApplyTints();

    bool InitFromData(const SfxBaseData &record, int level) override;
    void ReleaseResources() override;
    // Counts where the record asks for a glow.
    void EnableGlowCtrl(bool enable) { glows_ = enable; }

private:
    void AdvanceTime() override;
    void Restore(ISpaceObject &object) override;
    void OrderTint(Model &host);
    void Tint(const Model &host);
    void TintBelow(const ISpaceNode &node, math3d::Color32 color); // and the node's own object
    void ApplyGlowAndHalo(Model &model, float time) const;

    render::TechniquePtr technique_;
    const Model *glowing_ = nullptr; // the one whose glow and halo it steers; never followed
    bool glows_ = true;
    std::optional<bool> isCovered_; // by another one's tint, in the last frame; empty before the first
};

} // namespace kivo::world
