#pragma once

#include "engine/world/model/Model.h"
#include "engine/world/sfx/ControlSfxBase.h"
#include "engine/world/space/ObjectWatch.h"

namespace kivo::world {

// Sets the speed of the game, or of the animations of the model that it hangs under, and gives the time back when it
// ends or leaves its scene. From its start on it keeps a clock of its own, which the group's play rate does not touch.
class SpeedRateFx final : public ControlSfxBase {
public:
    SpeedRateFx() : ControlSfxBase(SfxType::SpeedRate) {}

    void DetachTargets() override;
    void ReleaseResources() override { DetachTargets(); }

private:
    void AdvanceTime() override;
    void OnStateChanged(SfxState old) override;
    static void SetAnimRate(Model &model, float rate);

    std::optional<float> gameRate_; // that it has set
    ObjectWatch<Model> model_{[](Model &model) { SetAnimRate(model, 1); }};
};

} // namespace kivo::world
