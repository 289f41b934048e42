#pragma once

#include "engine/world/sfx/ControlSfxBase.h"

namespace kivo::world {

// Changes the speed of the game while it plays, or only that of the animations of the model above it. Once started it
// runs on its own clock, which ignores the group's play rate.
class SpeedRateFx final : public ControlSfxBase {
public:
    SpeedRateFx() : ControlSfxBase(SfxType::SpeedRate) {}

    // Once a frame, after all effects have been updated: gives the game the speed that they have asked for.
    static void ApplyToGame();

private:
    void AdvanceTime() override;

    float rate_ = 1; // the speed it requests
};

} // namespace kivo::world
