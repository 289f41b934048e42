#include "engine/world/sfx/control/SpeedRateFx.h"

#include "engine/common/FrameTimeControl.h"
#include "engine/game/IGame.h"
#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/control/SpeedRequests.h"
#include "engine/world/sfx/data/ControlFxData.h"

namespace kivo::world {

namespace {

// Indices into the game's speed factors: the one that this effect sets, and the one that its own clock ignores.
constexpr int kOwnFactor = 0, kIgnoredFactor = 1;
// The effect's clock slows down with the game. At rates below this it would never reach its end, so it ignores its own
// factor instead.
constexpr float kMinRate = 0.001f;

SpeedRequests g_ofGame;

} // namespace

void SpeedRateFx::ApplyToGame() {
    if (game::IGame *game = common::g_interfaces.game) game->SetSlowMotion(g_ofGame.Take());
}

void SpeedRateFx::AdvanceTime() {
    if (state_ == SfxState::Inactive && root_->GetClock() < startTime_) return;
    const auto &record = GetRecord<SpeedFxData>();
    const bool hasStoppedTime = record.globalCtrl && rate_ < kMinRate;
    curTime_ += float(FrameTimeControl::Instance().GetWithoutRate(hasStoppedTime ? kOwnFactor : kIgnoredFactor) / 1000);
    rate_ = record.speedRateFrame.GetKeyCount() > 0 ? record.speedRateFrame.Sample(LifeFraction()) : 1;
    StepState();
    if (!IsPlaying()) return;
    if (record.globalCtrl)
        g_ofGame.Request(rate_);
    else if (ModelSkeletal *character = ModelSkeletal::Of(GetParentModel()))
        character->GetSpeedRequests().Request(rate_);
}

} // namespace kivo::world
