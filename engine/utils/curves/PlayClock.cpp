/*
 * Advances a playback position through a range and reports when it reaches or wraps at an end.
 * Update computes everything as a distance from the end where playback begins, so one set of
 * formulas serves both directions. A negative length marks a clock without an end, which only
 * moves and raises no events in Update. Each bounded step first shifts the current event to the
 * previous one, so callers can still see what happened one step earlier.
 */
#include "engine/utils/curves/PlayClock.h"

#include "engine/common/FrameTimeControl.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace kivo::utils {

static constexpr double kEpsilon = 1e-4f; // the float value, not the double

void PlayClock::BeginStep() { previousEvent_ = std::exchange(event_, Event::None); }

bool PlayClock::Play() {
    if (length_ == 0) return false;
    playing_ = true;
    if (length_ < 0) {
        reverse = false;
        position_ = 0;
    } else if (!reverse) {
        // Within the tolerance of the end, playback counts as finished and starts again.
        if (position_ > rangeEnd_ - kEpsilon) position_ = rangeStart_;
    } else {
        if (position_ < rangeStart_ + kEpsilon) position_ = rangeEnd_;
    }
    return true;
}

bool PlayClock::Update() {
    if (!playing_) return false;
    double step = FrameTimeControl::GetFrameTime() * speed_;
    // Returns before BeginStep, so a paused clock keeps its last events.
    if (step == 0 || !std::isfinite(step) || (length_ >= 0 && length_ < kEpsilon)) return false;
    if (length_ < 0) {
        position_ = std::max(position_ + step, rangeStart_);
        return true;
    }
    step = std::clamp(step, -length_ / 2, length_ / 2);
    BeginStep();
    const double direction = reverse ? -1 : 1;
    const double from = reverse ? rangeEnd_ : rangeStart_;
    const double to = reverse ? rangeStart_ : rangeEnd_;
    auto isPastEnd = [&](double position) { return direction * (position - to) > -kEpsilon; };

    position_ += direction * step;
    const double span = rangeEnd_ - rangeStart_, covered = direction * (position_ - from);
    // Without a loop, the position is held at the beginning and the clock keeps playing. With one,
    // fmod keeps the negative sign, so the position continues back from the other end.
    if (covered < 0) { // the speed is negative
        position_ = loop ? to + direction * std::fmod(covered, span) : from;
    } else if (isPastEnd(position_) && loop) {
        // In a range from 200 to 1000, a step of 100 from 950 gives covered = 850 and rest = 50,
        // so the position becomes 250 and one loop is counted.
        double rest = std::fmod(covered, span);
        // A position just short of the end counts as a complete pass. The loop count below is
        // rounded because covered can then be slightly less than a whole span.
        if (rest > span - kEpsilon) rest = 0;
        position_ = from + direction * rest;
        loopCount_ = int32_t(std::min<double>(loopCount_ + std::round((covered - rest) / span), INT32_MAX));
        event_ = Event::RangeStart;
    } else if (isPastEnd(position_)) {
        event_ = Event::RangeEnd;
        position_ = to;
        playing_ = false;
    }
    // Looks one step of the same size ahead. This replaces RangeStart if the clock has just
    // wrapped around and will do so again.
    if (loop && isPastEnd(position_ + direction * step)) event_ = Event::RangeEnd;
    return true;
}

PlayClock::Event PlayClock::SetPosition(double position) {
    if (!std::isfinite(position)) return Event::None;
    position_ = position;
    BeginStep();
    if (length_ >= 0 && length_ < kEpsilon) {
        position_ = 0;
        return event_;
    }
    const bool isBounded = length_ > 0;
    if (isBounded && position_ > rangeEnd_) position_ = std::fmod(position_, rangeEnd_ - rangeStart_) + rangeStart_;
    // Also applies to a clock without an end, whose range starts at 0.
    if (position_ < rangeStart_ + kEpsilon) {
        position_ = rangeStart_;
        event_ = Event::RangeStart;
    } else if (isBounded && position_ > rangeEnd_ - kEpsilon) {
        position_ = rangeEnd_;
        event_ = Event::RangeEnd;
    }
    return event_;
}

void PlayClock::SetLength(float length) {
    // NaN passes the first comparison, hence the second check. Negative lengths are ignored as
    // well, so only ResetUnbounded makes a clock unbounded.
    if (length <= 1e-4f || !std::isfinite(length)) return;
    length_ = std::max<double>(length, kMinRange);
    rangeStart_ = 0;
    rangeEnd_ = length;
}

void PlayClock::SetRange(float start, float end) {
    if (!(length_ > 0) || std::isnan(start) || std::isnan(end)) return;
    rangeStart_ = std::max(start, 0.0f);
    rangeEnd_ = end;
    if (rangeStart_ > end - kMinRange) rangeEnd_ = rangeStart_ + kMinRange;
    rangeEnd_ = std::min(rangeEnd_, length_);
    // With length 1000, a range from 980 to 990 is first extended to about 1046.7, then cut to
    // 1000, and its start moves back to about 933.3. The start cannot become negative, because
    // SetLength makes the length at least kMinRange.
    if (rangeStart_ > rangeEnd_ - kMinRange) rangeStart_ = rangeEnd_ - kMinRange;
    if (position_ < rangeStart_ || position_ > rangeEnd_) {
        position_ = reverse ? rangeEnd_ : rangeStart_;
        event_ = Event::RangeStart;
    }
}

void PlayClock::ResetUnbounded() {
    length_ = -1;
    rangeStart_ = 0;
    // An end before the start makes StepWithinRange refuse every step, so Update handles this
    // clock.
    rangeEnd_ = -1;
    loop = reverse = false;
    loopCount_ = 0;
    event_ = previousEvent_ = Event::None;
}

void PlayClock::Clear() {
    // With length 0, Play and Update return false until a new length is set. Speed, direction and
    // loop settings are kept.
    length_ = rangeStart_ = rangeEnd_ = position_ = 0;
    playing_ = false;
}

} // namespace kivo::utils
