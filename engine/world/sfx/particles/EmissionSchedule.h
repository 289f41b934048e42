#pragma once

#include <cstdint>

namespace kivo::world {

class EmitterData;
class SkippingRandom;

// How many particles are due: at a steady rate, which may waver and sleep, or in bursts. Times are seconds.
class EmissionSchedule {
public:
    // How many live at once at most, of an emitter that works for so long.
    static double EstimateCapacity(const EmitterData &record, float workingTime);

    // The record is borrowed. `rate` stands for its own: particles a second, or in a burst.
    void Init(const EmitterData &record, float rate, SkippingRandom &random);
    void Reset(SkippingRandom &random);
    // The next step brings a burst, if it has bursts.
    void Rearm();
    // `share` scales the rate.
    uint32_t Count(float step, float share, SkippingRandom &random);
    // Passes over time in which nobody counts, up to `now` of the emitter's own time.
    void Skip(float time, double now, SkippingRandom &random);
    // When particles were last due, of an emitter that has worked until then.
    double GetLastBirth(double end) const;

private:
    bool HasPhases() const;
    void BeginPhase(bool isAwake, SkippingRandom &random);
    float PassPhases(float step, SkippingRandom &random);
    void Waver(float step, float rate, SkippingRandom &random);
    uint32_t Take(float rate);

    const EmitterData *record_ = nullptr;
    float rate_ = 0;
    float accumulator_ = 0; // the time that has not been turned into particles
    float jitter_ = 0, jitterClock_ = 0;
    float phaseLeft_ = 0;
    bool isAwake_ = true;
};

} // namespace kivo::world
