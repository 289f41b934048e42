#pragma once

#include "engine/world/sfx/SfxTypes.h"
#include "engine/world/track/KeyCurve.h"

#include <optional>

namespace kivo::world {

// Computes the color of an effect while it fades in or out. All times are seconds on the effect's own clock.
class ColorFader {
public:
    // The curves must outlive the fader. Each is stretched to the length of its fade.
    ColorFader(const ColorKeyCurve &fadeIn, const ColorKeyCurve &fadeOut) : fadeIn_(&fadeIn), fadeOut_(&fadeOut) {}

    void SetTimes(float fadeInLength, float fadeOutLength, float lifeSpan, bool isEndless) {
        fadeInLength_ = std::min(fadeInLength, lifeSpan);
        fadeOutLength_ = isEndless ? fadeOutLength : std::min(fadeOutLength, lifeSpan);
        lifeSpan_ = lifeSpan;
    }
    void SetStartTime(double time) { startTime_ = time; }
    void SetShutdownTime(double time) { shutdownTime_ = time; }
    bool IsFadeOutOver(double time) const { return time - shutdownTime_ > fadeOutLength_; }

    // Nothing if neither fade is running.
    std::optional<math3d::Color32> GetColor(double time, SfxState state, bool isEndless) const {
        if (fadeInLength_ > time - startTime_ && fadeInLength_ > 0) {
            if (fadeIn_->GetKeyCount() == 0) return std::nullopt;
            return fadeIn_->SampleNormalized((time - startTime_) / fadeInLength_);
        }
        if (!(fadeOutLength_ > 0)) return std::nullopt;
        if (state == SfxState::ShuttingDown) return fadeOut_->SampleNormalized((time - shutdownTime_) / fadeOutLength_);
        if (fadeOutLength_ <= lifeSpan_ - time || isEndless || fadeOut_->GetKeyCount() == 0) return std::nullopt;
        return fadeOut_->SampleNormalized((time - (lifeSpan_ - fadeOutLength_)) / fadeOutLength_);
    }

private:
    const ColorKeyCurve *fadeIn_, *fadeOut_;
    float fadeInLength_ = 0, fadeOutLength_ = 0, lifeSpan_ = 0;
    double startTime_ = 0, shutdownTime_ = 0;
};

} // namespace kivo::world
