/*
 * Maps times for the repeating modes of a curve, while MapTime handles Clamp itself.
 */
#include "engine/world/track/KeyCurve.h"

namespace kivo::world {

namespace {

// Nearly all times lie in the first period, and fmod is slow.
double Remainder(double value, double period) { return std::abs(value) < period ? value : std::fmod(value, period); }

} // namespace

float CurveSpan::Repeat(double time) const {
    if (changeType < ChangeType::NormalizedWrap || changeType > ChangeType::PingPong) return time;
    const float period = GetPeriod();
    if (period == 0) return minTime_;
    if (changeType <= ChangeType::NormalizedPingPong) time = std::min(time, 1.);

    // The remainder keeps the sign of the difference, so times before the span count back from its
    // end: with a span of 0 to 10, -3 gives -3 + 10 = 7.
    if (changeType == ChangeType::Wrap || changeType == ChangeType::NormalizedWrap)
        return Remainder(time - minTime_, period) + (time < minTime_ ? maxTime_ : minTime_);
    // With the same span, 13 is on the way back and gives 20 - 13 = 7.
    const double rest = Remainder(std::abs(time - minTime_), 2 * period);
    return rest > period ? 2 * period - rest : rest;
}

} // namespace kivo::world
