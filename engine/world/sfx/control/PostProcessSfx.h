#pragma once

#include "engine/world/sfx/ControlSfxBase.h"
#include "engine/world/sfx/PostProcessSwitches.h"
#include "engine/world/sfx/ShaderParamSet.h"

namespace kivo::world {

// Keeps a stage of the post-process pipeline on while it plays, and animates the parameters of its materials.
class PostProcessSfx final : public ControlSfxBase, PostProcessSwitches::IUser {
public:
    PostProcessSfx() : ControlSfxBase(SfxType::PostProcess) {}

    bool InitFromData(const SfxBaseData &record, int level) override;
    void ReleaseResources() override;

private:
    void AdvanceTime() override;
    void ApplyParameters(render::IParamTable &table) override;
    const std::string &GetStage() const;

    ShaderParamSet params_;
};

} // namespace kivo::world
