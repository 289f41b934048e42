#pragma once

#include <cstdint>

namespace kivo::world {

class EmitterData;
class SkippingRandom;

// Decides how many particles an emitter spawns: at a steady rate, optionally with variations and pauses, or in bursts.
// Times are in seconds.
class EmissionSchedule {
public:
    // Largest number of particles alive at once, for an emitter that runs for `workingTime`.
    static double EstimateCapacity(const EmitterData &record, float workingTime);

    // The record must outlive the schedule. `rate` replaces its own rate, in particles per second or per burst.
    void Init(const EmitterData &record, float rate, SkippingRandom &random);
    void Reset(SkippingRandom &random);
    // If the emitter works in bursts, the next step is one.
    void Rearm();
    // Returns how many particles are due in this step. `share` scales the rate.
    uint32_t Count(float step, float share, SkippingRandom &random);
    // Skips time without spawning, up to `now` on the emitter's own clock.
    void Skip(float time, double now, SkippingRandom &random);
    // When the last particles were due, for an emitter that ran until `end`.
    double GetLastBirth(double end) const;

private:
    bool HasPhases() const;
    void BeginPhase(bool isAwake, SkippingRandom &random);
    float PassPhases(float step, SkippingRandom &random);
    void Waver(float step, float rate, SkippingRandom &random);
    uint32_t Take(float rate);

    const EmitterData *record_ = nullptr;
    float rate_ = 0;
    float accumulator_ = 0; // time not yet turned into particles
    float jitter_ = 0, jitterClock_ = 0;
    float phaseLeft_ = 0;
    bool isAwake_ = true;
};

} // namespace kivo::world
