#include "engine/world/sfx/control/PostProcessSfx.h"

#include "engine/world/sfx/data/ControlFxData.h"

namespace kivo::world {

const std::string &PostProcessSfx::GetStage() const { return GetRecord<PostProcessFxData>().postProcessName; }

bool PostProcessSfx::InitFromData(const SfxBaseData &record, int level) {
    params_.Init(static_cast<const PostProcessFxData &>(record).shaderComponent);
    return ControlSfxBase::InitFromData(record, level);
}

void PostProcessSfx::ReleaseResources() {
    params_.Clear();
    PostProcessSwitches::Instance().Clear(GetStage(), *this);
}

void PostProcessSfx::AdvanceTime() {
    ControlSfxBase::AdvanceTime();
    if (IsPlaying()) PostProcessSwitches::Instance().Set(GetStage(), *this);
}

void PostProcessSfx::ApplyParameters(render::IParamTable &table) { params_.OverrideMaterial(LifeFraction(), table); }

} // namespace kivo::world
