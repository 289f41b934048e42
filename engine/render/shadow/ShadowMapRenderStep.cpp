#include "engine/render/shadow/ShadowMapRenderStep.h"

#include "engine/device/KivoDevice.h"
#include "engine/render/D3DDevice.h"
#include "engine/render/extended/EffectVariants.h"
#include "engine/render/pipeline/RenderContext.h"
#include "engine/render/pipeline/RenderMethodEffect.h"
#include "engine/render/pipeline/RenderStep.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/target/RenderTarget.h"

namespace kivo::render {

namespace {

constexpr uint32_t kFarthest = 0xffffffff;
constexpr float kMinCasterAlpha = 0.1f; // lowest material alpha that casts a shadow

bool CastsShadow(const RenderContext &caster) { return caster.GetGeometry().GetAlphaReference() > kMinCasterAlpha; }

} // namespace

void ShadowMapRenderStep::BeginTarget() {
    if (!needsClear_ || !target_.Apply()) return;
    SetOpaqueStates();
    D3DDevice::Instance().Clear(kFarthest, device::ClearColor | device::ClearDepth, 1);
    needsClear_ = false;
}

bool ShadowMapRenderStep::Render(const SceneContext &casters, EffectVariants &effect, const IParamTable &values) {
    if (casters.IsEmpty() || !target_.Apply()) return false;
    const RenderMethodEffect::SceneScope active(&casters);
    const GeometryPass pass;
    for (int32_t layer = 0; layer <= UINT8_MAX; ++layer)
        effect.Draw(casters.GetStage(uint8_t(layer)), values, CastsShadow);
    return needsClear_ = true;
}

} // namespace kivo::render
