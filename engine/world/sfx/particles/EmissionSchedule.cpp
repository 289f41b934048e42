#include "engine/world/sfx/particles/EmissionSchedule.h"

#include "engine/world/sfx/SkippingRandom.h"
#include "engine/world/sfx/data/EmitterData.h"

namespace kivo::world {

using math3d::kTolerance;

namespace {

constexpr float kLargestWholeBurst = 3; // up to here a burst ignores the share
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
    phaseTime_ = kTolerance;
    phaseLength_ = isAwake ? random.Get().NextFloat(record_->emitActiveMin, record_->emitActiveMax)
                           : random.Get().NextFloat(record_->emitSleepMin, record_->emitSleepMax);
}

uint32_t EmissionSchedule::Count(float step, float share, SkippingRandom &random) {
    const float rate = rate_ * share;
    if (isAwake_) accumulator_ += step;
    if (!record_->emitEven) {
        if (accumulator_ < record_->emitUnevenTime) return 0;
        accumulator_ = 0;
        return ToCount(rate_ > kLargestWholeBurst ? rate : rate_);
    }
    if (record_->emitEvenRandom > kTolerance) Waver(step, rate, random);
    const uint32_t count = isAwake_ ? Take(jitter_ + rate) : 0;
    if (HasPhases() && (phaseTime_ += step) > phaseLength_) BeginPhase(!isAwake_, random);
    return count;
}

// By between a half and the whole of the record's share, up or down.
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
