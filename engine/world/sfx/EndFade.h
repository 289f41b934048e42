#pragma once

#include "engine/world/sfx/SfxBase.h"

#include <algorithm>
#include <optional>

namespace kivo::world {

// The fade-out of an effect. It covers the last seconds of the life span, or starts as soon as the effect is told to
// shut down, whichever comes first. It runs only once.
class EndFade {
public:
    void SetLength(float seconds) { length_ = seconds; }
    void Reset() { clock_ = 0, start_.reset(); }

    // Call from the effect's OnStateChanged.
    void OnStateChanged(const SfxBase &effect) {
        if (effect.GetState() == SfxState::Inactive || effect.GetState() == SfxState::Active) Reset();
        if (effect.GetState() != SfxState::ShuttingDown || clock_ > 0) return;
        start_ = effect.GetCurTime();
        clock_ = math3d::kTolerance;
    }
    // Call every frame, after the effect's time has advanced.
    void Step(const SfxBase &effect) {
        if (start_)
            clock_ = std::max(float(effect.GetCurTime() - *start_), math3d::kTolerance);
        else if (!effect.IsEndless())
            clock_ = length_ - (effect.GetLifeSpan() - effect.GetCurTime());
    }

    bool IsRunning() const { return clock_ > 0 && clock_ < length_; }
    // 0 before the fade, 1 after it.
    float GetShare() const { return length_ > 0 ? std::clamp(clock_ / length_, 0.f, 1.f) : 0; }

private:
    float length_ = 0;
    float clock_ = 0; // seconds since the fade began
    std::optional<double> start_;
};

} // namespace kivo::world
