#pragma once

#include "engine/common/FrameTimeControl.h"

namespace kivo::world {

// What all effects share within a frame. SfxFactory::BeginFrame turns it over. Main thread only. Hot.
struct SfxFrame {
    static constexpr int kMostEffectParticles = 1000; // from then on no record that emits effects gets an effect

    // Seconds, at the game's speed. A group multiplies it by its play rate.
    static float GetTime() { return float(FrameTimeControl::GetFrameTime() / 1000); }

    int updated = 0; // effects that have advanced
    int updatedLastFrame = 0;
    int modelsCopied = 0;
    bool isProfiled = false;

    // These outlast the frame. The emitters of models and of effects count them.
    int effectModels = 0;
    int effectParticles = 0;
    bool isLimitTold = false;
};

inline SfxFrame g_sfxFrame;

} // namespace kivo::world
