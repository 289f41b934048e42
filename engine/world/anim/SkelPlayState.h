#pragma once

#include "engine/utils/curves/KeyTimeList.h"
#include "engine/utils/curves/PlayClock.h"
#include "engine/world/anim/AnimTypes.h"

namespace kivo::world {

// One animation that is playing.
struct SkelPlayState {
    AnimLocation location;
    utils::PlayClock clock;
    uint16_t key = 0;      // last sampled key, where the next search starts
    float speedFactor = 1; // multiplied by the player's rate
    float weight = 1;
    int32_t priority = 0;
    float fade = 1;       // for layers: decreases to 0 after the clock has stopped
    uint16_t syncCue = 0; // next morph trigger of a synchronized transition
    bool isPose = false;  // a single key, or a clip that was started at its end

    SkelPlayState() { clock.Stop(); }

    float GetTime() const { return float(clock.GetPosition()); }
    // Also true in the last frame of each loop, and always for a single pose.
    bool IsAtEnd() const {
        if (clock.GetLength() == 0) return bool(location);
        return clock.GetEvent() == utils::PlayClock::Event::RangeEnd &&
               !(clock.reverse && clock.GetPosition() >= clock.GetRangeEnd());
    }
    // Never true for a single pose, because that cannot start again.
    bool HasEnded() const { return clock.GetLength() > 0 && !clock.IsPlaying() && IsAtEnd(); }
};

} // namespace kivo::world
