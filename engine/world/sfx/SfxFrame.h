#pragma once

#include "engine/common/FrameTimeControl.h"

namespace kivo::world {

// What all effects share within a frame. Reset by SfxFactory::BeginFrame. Main thread only.
struct SfxFrame {
    static constexpr int kMaxEffectParticles = 1000; // at this number, records that emit effects are skipped

    // Length of the frame in seconds, at the game's speed. Groups multiply it by their own play rate.
    static float GetTime() { return float(FrameTimeControl::GetFrameTime() / 1000); }

    int updated = 0; // effects that have advanced
    int updatedLastFrame = 0;
    int modelsCopied = 0;
    bool isProfiled = false;

    // These are not reset. The emitters of models and of effects count them up and down.
    int effectModels = 0;
    int effectParticles = 0;
    bool isLimitLogged = false;
};

inline SfxFrame g_sfxFrame;

} // namespace kivo::world
