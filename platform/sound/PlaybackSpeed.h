#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>

namespace platform::sound {

// Controls how fast the mixer plays a sound. OpenAL Soft rounds its steps to 1/4096 of a sample, so a song at 44,100 Hz
// would be 0.2 s late after an hour. To avoid that, this class alternates between the next lower and the next higher
// step, which keeps the sound within a sample of where it should be.
class PlaybackSpeed {
public:
    static constexpr int kStepsPerSample = 4096; // steps in a sample

    // Call with the number of frames that were mixed since the last call.
    void Advance(uint64_t frames) { lead_ += double(frames) * (step_ - speed_); }
    // Sets the speed, in samples of the sound per sample of the mixer. True if the mixer needs a new step.
    bool SetSpeed(double speed) {
        speed_ = std::clamp(speed * kStepsPerSample, 1.0, 255.0 * kStepsPerSample); // the mixer's limits
        const double before = std::exchange(step_, lead_ > 0 ? std::floor(speed_) : std::ceil(speed_));
        return step_ != before;
    }
    double GetStep() const { return step_ / kStepsPerSample; }

private:
    double speed_ = 0, step_ = 0, lead_ = 0; // in units of 1/kStepsPerSample sample
};

} // namespace platform::sound
