#pragma once

#include "engine/utils/curves/KeyTimeList.h"
#include "engine/utils/curves/PlayClock.h"
#include "engine/world/anim/AnimTypes.h"

namespace kivo::world {

// One playing animation. A plain value.
struct SkelPlayState {
    AnimPlace place;
    utils::PlayClock clock;
    uint16_t key = 0;      // at which it was last sampled, where the next search begins
    float speedFactor = 1; // of the player's rate
    float weight = 1;
    int32_t priority = 0;
    float fade = 1;       // of a layer: sinks to 0 once its clock has stopped
    uint16_t syncCue = 0; // the morph trigger at which a synchronised transition aligns next
    bool isPose = false;  // a single key, or a clip that has begun at its end

    SkelPlayState() { clock.Stop(); }

    float GetTime() const { return float(clock.GetPosition()); }
    // Also in the last frame of each loop; and always, for a single pose.
    bool IsAtEnd() const {
        if (clock.GetLength() == 0) return bool(place);
        return clock.GetEvent() == utils::PlayClock::Event::RangeEnd &&
               !(clock.reverse && clock.GetPosition() >= clock.GetRangeEnd());
    }
    // Not a single pose, of which nothing can begin anew.
    bool HasEnded() const { return clock.GetLength() > 0 && !clock.IsPlaying() && IsAtEnd(); }
};

} // namespace kivo::world
