#include "engine/world/track/KeyCurve.h"

namespace kivo::world {

namespace {

// Nearly all times lie in the first period, and fmod is slow.
float Remainder(float value, float period) { return std::abs(value) < period ? value : std::fmod(value, period); }

} // namespace

float CurveSpan::Repeat(float time) const {
    if (changeType < ChangeType::NormalizedWrap || changeType > ChangeType::PingPong) return time;
    const float period = GetPeriod();
    if (period == 0) return minTime_;
    if (changeType <= ChangeType::NormalizedPingPong) time = std::min(time, 1.f);

    if (changeType == ChangeType::Wrap || changeType == ChangeType::NormalizedWrap)
        return Remainder(time - minTime_, period) + (time < minTime_ ? maxTime_ : minTime_);
    const float rest = Remainder(std::abs(time - minTime_), 2 * period);
    return rest > period ? 2 * period - rest : rest;
}

} // namespace kivo::world
