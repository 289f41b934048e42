// Simulation of missed time: before the effect began (preEmitTime), and while no camera saw the emitter.

#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/data/EmitterData.h"
#include "engine/world/sfx/particles/Emitter.h"

namespace kivo::world {

namespace {

// The steps are about as long as normal frames, because the motion of particles depends on the step.
constexpr float kMinStep = 1.f / 60, kMaxStep = 1.f / 30;
constexpr float kMaxMissedSteps = 100;
constexpr float kMinFrame = 1.f / 240; // the first frame may have no length

// Converts steps into whole frames when the two differ in length.
class FrameCount {
public:
    explicit FrameCount(float frame) : frame_(frame) {}
    int Take(float step) {
        due_ += step / frame_;
        const float whole = std::floor(due_ + kAlmost);
        due_ -= whole;
        return int(std::min(whole, 1e6f));
    }

private:
    static constexpr float kAlmost = 0.001f;

    float frame_, due_ = 0;
};

} // namespace

// Simulates everything except the last step, which it returns.
Emitter::Stride Emitter::CatchUp() {
    if (HasMissedTime()) return SimulateMissedTime();
    if (NeedsPrewarm()) Prewarm(std::max(unspentTime_, kMinStep), std::max(unspentTime_, kMinFrame));
    return {unspentTime_};
}

void Emitter::ClearMissedTime() {
    unspentTime_ = 0;
    unspentFrames_ = 0;
}

uint32_t Emitter::EstimateWork() const {
    if (!(unspentTime_ > 0)) return 0;
    const float missed = HasMissedTime() ? float(CountMissedSteps()) : 0;
    const float ahead = NeedsPrewarm() ? GetRecord<EmitterData>().preEmitTime / GetUsualStep() : 0;
    if (missed + ahead == 0) return particles_.count;
    return uint32_t(std::min((missed + ahead) * float(capacity_), 1e9f));
}

float Emitter::GetUsualStep() const { return std::clamp(root_->GetTimeStep(), kMinStep, kMaxStep); }

// --- Before the effect began

bool Emitter::NeedsPrewarm() const { return GetRecord<EmitterData>().preEmitTime > preEmittedTime_ && IsEmitting(); }

void Emitter::Prewarm(float step, float frame) {
    const auto &record = GetRecord<EmitterData>();
    const bool mayEmit = mayEmit_;
    FrameCount frames(frame);
    particles_.Reserve(std::min(capacity_, uint32_t(record.particlesPerSecond * record.preEmitTime)));
    for (; preEmittedTime_ <= record.preEmitTime; preEmittedTime_ += step) {
        mayEmit_ = true;
        Emit(step);
        Simulate({step, frames.Take(step)});
    }
    mayEmit_ = mayEmit;
}

// --- Time off screen

// Not true for a single long frame, or for a few short ones that were not drawn.
bool Emitter::HasMissedTime() const { return unspentTime_ > std::max(root_->GetTimeStep(), kMaxStep); }

// Particles older than the longest life are dead, so earlier time need not be simulated.
float Emitter::GetMissedTime() const { return std::clamp(GetLongestLife(), kMaxStep, unspentTime_); }

uint32_t Emitter::CountMissedSteps() const {
    return uint32_t(std::min(std::ceil(GetMissedTime() / GetUsualStep()), kMaxMissedSteps));
}

Emitter::Stride Emitter::SimulateMissedTime() {
    const double now = curTime_;
    const float missed = GetMissedTime();
    const float round = root_->IsLoop() ? root_->GetLifeSpan() - startTime_ : 0;
    const auto goTo = [&](float ago) {
        curTime_ = now - ago;
        if (curTime_ < -kMaxStep && round > 0) curTime_ += round * std::ceil(-curTime_ / round);
        curTime_ = std::max(curTime_, 0.);
    };
    goTo(missed);
    float skipped = unspentTime_ - missed;
    if (skipped > 0) {
        ClearParticles();
        if (const float ahead = GetRecord<EmitterData>().preEmitTime; ahead > preEmittedTime_)
            skipped += preEmittedTime_ = ahead + GetUsualStep();
    }
    // After a restart the schedule is at its beginning, and has to catch up as well.
    if (skipped > 0 || now < unspentTime_)
        schedule_.Skip(skipped, curTime_ + (round > 0 ? 0 : preEmittedTime_), root_->GetSkippingRandom());
    const float frame = std::min(unspentTime_, kCountedTime) / float(unspentFrames_);
    if (NeedsPrewarm()) Prewarm(GetUsualStep(), frame);

    FrameCount frames(frame);
    const uint32_t count = CountMissedSteps();
    const float step = missed / float(count);
    for (uint32_t left = count - 1;; --left) {
        const double before = curTime_;
        goTo(step * float(left));
        if (curTime_ < before) schedule_.Rearm();
        mayEmit_ = true;
        const Stride stride = {step, frames.Take(step)};
        if (left == 0) return stride;
        Emit(step);
        Simulate(stride);
    }
}

} // namespace kivo::world
