#include "engine/world/sfx/LightingFx.h"

#include "engine/math3d/ColorChannels.h"
#include "engine/world/objects/Light.h"
#include "engine/world/objects/LightMgr.h"
#include "engine/world/sfx/data/ControlFxData.h"

namespace kivo::world {

namespace {

constexpr float kAfterglow = 0.5f; // seconds

} // namespace

void LightingFx::CreateLight() {
    ILight *light = LightFactory::Instance().CreateLight(LightType::Point);
    if (!light) return;
    const auto &record = GetRecord<LightingFxData>();
    light->SetAttenuation(record.attenuation.x, record.attenuation.y, record.attenuation.z);
    light->SetCutoffPower(record.cutoffPower);
    light->SetGlobal(false);
    if (record.castShadow) {
        light->SetShadowDepthBias(record.shadowDepthBias);
        light->SetShadowQuality(record.shadowQuality);
        light->SetShadowWidth(record.shadowWidth);
        light->SetShadowBlur(false);
        light->SetUsage((light->GetUsage() & ~LightUse::kRealtime) | LightUse::kShadow | LightUse::kDeferredShadow);
    } else {
        light->SetUsage((light->GetUsage() & ~LightUse::kDeferredShadow) | LightUse::kRealtime);
    }
    light->SetVisible(IsVisible());
    if (!GetSpaceNode()->AddChild(light, false)) return light->Release();
    light_.Watch(light);
    Animate();
}

void LightingFx::OnStateChanged(SfxState old) {
    fadeStart_.reset();
    if (old == SfxState::Active && state_ == SfxState::ShuttingDown) fadeStart_ = curTime_;
    if (IsPlaying() && !light_) CreateLight();
    if (light_) light_->SetEnable(IsPlaying());
}

bool LightingFx::CanFinish() const { return !fadeStart_ || curTime_ - *fadeStart_ >= kAfterglow; }

void LightingFx::AdvanceTime() {
    SfxBase::AdvanceTime();
    Animate();
}

void LightingFx::Animate() {
    if (!light_) return;
    const auto &record = GetRecord<LightingFxData>();
    const double time = LifeFraction();
    const float range = record.lightRange.Sample(time);
    light_->SetDiffuse(math3d::ToColor(record.lightColor.Sample(time)));
    light_->GetSpaceNode()->SetScale({range, range, range});
    light_->SetRange(range);
    const float left = fadeStart_ ? std::max(1 - float(curTime_ - *fadeStart_) / kAfterglow, 0.f) : 1;
    light_->SetIntensity(record.intensity.Sample(time) * left);
    if (record.castShadow) light_->SetShadowAlpha(record.shadowAlpha.Sample(time));
}

} // namespace kivo::world
