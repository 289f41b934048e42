#include "engine/world/sfx/control/SpeedRateFx.h"

#include "engine/common/FrameTimeControl.h"
#include "engine/game/IGame.h"
#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/data/ControlFxData.h"

namespace kivo::world {

namespace {

// Of the game's three factors: the one that it sets, and the one that its clock does not heed.
constexpr int kOwnFactor = 0, kUnheededFactor = 1;
// Its clock runs at the rate that it sets. Below this one it would never come to its end.
constexpr float kStandstill = 0.001f;

void SetGameRate(float rate) {
    if (game::IGame *game = common::g_interfaces.game) game->SetGlobalSpeedRate(rate, kOwnFactor);
}

} // namespace

void SpeedRateFx::SetAnimRate(Model &model, float rate) {
    if (ModelSkeletal *character = ModelSkeletal::Of(&model)) character->SetAnimRate(rate);
}

void SpeedRateFx::AdvanceTime() {
    if (state_ == SfxState::Inactive && root_->GetClock() < startTime_) return;
    const bool hasStoppedTime = gameRate_ && *gameRate_ < kStandstill;
    curTime_ +=
        float(FrameTimeControl::Instance().GetWithoutRate(hasStoppedTime ? kOwnFactor : kUnheededFactor) / 1000);

    const auto &record = GetRecord<SpeedFxData>();
    const float rate = record.speedRateFrame.GetKeyCount() > 0 ? record.speedRateFrame.Sample(LifeFraction()) : 1;
    if (record.globalCtrl) {
        SetGameRate(gameRate_.emplace(rate));
    } else {
        model_.Watch(Model::Of(GetParentModel()));
        if (model_) SetAnimRate(*model_.Get(), rate);
    }
    StepState();
}

void SpeedRateFx::OnStateChanged(SfxState) {
    if (!IsPlaying()) DetachTargets();
}

void SpeedRateFx::DetachTargets() {
    if (std::exchange(gameRate_, std::nullopt)) SetGameRate(1);
    model_.Drop();
}

} // namespace kivo::world
