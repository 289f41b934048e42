#pragma once

#include "engine/world/sfx/ControlSfxBase.h"

namespace kivo::world {

// Asks the game for another speed while it plays, or the model that it hangs under for its animations. From its start
// on it keeps a clock of its own, which the group's play rate does not touch.
class SpeedRateFx final : public ControlSfxBase {
public:
    SpeedRateFx() : ControlSfxBase(SfxType::SpeedRate) {}

    // Once a frame, after all effects have been updated: gives the game the speed that they have asked for.
    static void ApplyToGame();

private:
    void AdvanceTime() override;

    float rate_ = 1; // that it has asked for
};

} // namespace kivo::world
