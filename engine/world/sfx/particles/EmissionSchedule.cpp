#include "engine/world/sfx/particles/EmissionSchedule.h"

#include "engine/world/sfx/SkippingRandom.h"
#include "engine/world/sfx/data/EmitterData.h"

#include <cmath>

namespace kivo::world {

using math3d::kTolerance;

namespace {

constexpr float kMaxWholeBurst = 3; // larger bursts are scaled by `share`
constexpr float kJitterPeriod = 0.5f;

uint32_t ToCount(float value) { return value > 0 ? uint32_t(std::min(value, 1e9f)) : 0; }

} // namespace

double EmissionSchedule::EstimateCapacity(const EmitterData &record, float workingTime) {
    const float time = std::max(std::min(record.maxSpriteLifespan, workingTime), 0.f);
    if (record.particlesPerSecond == 0) return 0;
    return std::ceil(record.particlesPerSecond * (record.emitEven ? time : time / record.emitUnevenTime + 1));
}

void EmissionSchedule::Init(const EmitterData &record, float rate, SkippingRandom &random) {
    record_ = &record;
    rate_ = rate;
    Reset(random);
}

void EmissionSchedule::Reset(SkippingRandom &random) {
    if (!record_->emitEven) return Rearm();
    jitter_ = jitterClock_ = 0;
    if (HasPhases()) BeginPhase(record_->emitAtBegin, random);
    accumulator_ = record_->emitAtBegin && rate_ > 0 ? 1 / rate_ : 0;
}

void EmissionSchedule::Rearm() {
    if (record_ && !record_->emitEven) accumulator_ = record_->emitUnevenTime;
}

bool EmissionSchedule::HasPhases() const {
    return std::min({record_->emitSleepMin, record_->emitSleepMax, record_->emitActiveMin, record_->emitActiveMax}) >
           kTolerance;
}

void EmissionSchedule::BeginPhase(bool isAwake, SkippingRandom &random) {
    isAwake_ = isAwake;
    phaseLeft_ = isAwake ? random.Get().NextFloat(record_->emitActiveMin, record_->emitActiveMax)
                         : random.Get().NextFloat(record_->emitSleepMin, record_->emitSleepMax);
}

// Returns how much of the step falls into active phases.
float EmissionSchedule::PassPhases(float step, SkippingRandom &random) {
    if (!HasPhases()) return step;
    float awake = 0;
    while (true) {
        const float part = std::min(step, phaseLeft_);
        if (isAwake_) awake += part;
        step -= part;
        phaseLeft_ -= part;
        if (phaseLeft_ > 0) return awake;
        BeginPhase(!isAwake_, random);
    }
}

uint32_t EmissionSchedule::Count(float step, float share, SkippingRandom &random) {
    const float rate = rate_ * share;
    if (!record_->emitEven) {
        const bool isDue = accumulator_ >= record_->emitUnevenTime;
        // Keep the remainder, or a low frame rate would give fewer bursts.
        if (isDue) accumulator_ = std::fmod(accumulator_, record_->emitUnevenTime);
        accumulator_ += step;
        return isDue ? ToCount(rate_ > kMaxWholeBurst ? rate : rate_) : 0;
    }
    if (record_->emitEvenRandom > kTolerance) Waver(step, rate, random);
    const float awake = PassPhases(step, random);
    accumulator_ += awake;
    return awake > 0 ? Take(jitter_ + rate) : 0;
}

void EmissionSchedule::Skip(float time, double now, SkippingRandom &random) {
    if (!record_->emitEven) {
        accumulator_ = now > 0 ? std::fmod(now, record_->emitUnevenTime) : record_->emitUnevenTime;
    } else if (HasPhases()) {
        // After many random phases any point of the cycle is equally likely, so whole cycles can be left out.
        const float sleepAndWork =
            (record_->emitSleepMin + record_->emitSleepMax + record_->emitActiveMin + record_->emitActiveMax) / 2;
        PassPhases(std::fmod(time, sleepAndWork), random);
    }
}

double EmissionSchedule::GetLastBirth(double end) const {
    return record_->emitEven ? end : end - std::fmod(end, record_->emitUnevenTime);
}

// Changes the rate by 50 to 100 % of the record's emitEvenRandom, up or down.
void EmissionSchedule::Waver(float step, float rate, SkippingRandom &random) {
    jitterClock_ += step;
    if (!(jitterClock_ >= kJitterPeriod && jitterClock_ * rate >= 1)) return;
    const float drawn = random.Get().NextFloat(-0.5f, 0.5f);
    jitterClock_ = 0;
    jitter_ = record_->emitEvenRandom * (drawn < 0 ? drawn - 0.5f : drawn + 0.5f) * rate;
}

uint32_t EmissionSchedule::Take(float rate) {
    const uint32_t count = rate > 0 ? ToCount(accumulator_ * rate) : 0;
    if (count > 0) accumulator_ -= float(count) / rate;
    return count;
}

} // namespace kivo::world
