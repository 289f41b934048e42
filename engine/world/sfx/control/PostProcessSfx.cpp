#include "engine/world/sfx/control/PostProcessSfx.h"

#include "engine/render/IRenderer.h"
#include "engine/render/material/IMaterial.h"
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
    if (IsPlaying()) PostProcessSwitches::Instance().Set(GetStage(), *this, true);
}

void PostProcessSfx::ApplyParameters() {
    const render::IRenderer &renderer = *common::g_interfaces.renderer;
    for (int32_t i = 0, count = renderer.GetPostProcessMaterialCount(GetStage()); i < count; ++i) {
        render::IMaterial *material = renderer.GetPostProcessMaterial(GetStage(), i);
        const render::IParamTable *own = material ? material->GetParamTable() : nullptr;
        if (!own) continue;
        const render::ParamTablePtr values = own->Clone();
        params_.ApplyToMaterial(LifeFraction(), *values);
        for (const Variable &uniform : GetRecord<PostProcessFxData>().shaderComponent.uniforms)
            PostProcessSwitches::Instance().LayOver(*this, *material, uniform.GetName(), *values);
    }
}

} // namespace kivo::world
