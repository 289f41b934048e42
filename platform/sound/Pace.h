#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>

namespace platform::sound {

// How fast the mixer goes through one sound. OpenAL Soft rounds its steps to 1/4096 of a sample, and a song at 44,100
// Hz would be 0.2 s late after an hour. So the step changes between the two that the true one lies between, and what is
// heard stays within a sample of where it should be.
class Pace {
public:
    static constexpr int kFinest = 4096; // steps in a sample

    // So many frames have been mixed since the last call.
    void Advance(uint64_t frames) { lead_ += double(frames) * (step_ - speed_); }
    // In samples of the sound for each of the mixer's. True when the mixer is to be told a new step.
    bool Aim(double speed) {
        speed_ = std::clamp(speed * kFinest, 1.0, 255.0 * kFinest); // which the mixer holds to
        const double before = std::exchange(step_, lead_ > 0 ? std::floor(speed_) : std::ceil(speed_));
        return step_ != before;
    }
    double GetStep() const { return step_ / kFinest; }
    double GetSpeed() const { return speed_ / kFinest; }

private:
    double speed_ = 0, step_ = 0, lead_ = 0; // in those steps
};

} // namespace platform::sound
