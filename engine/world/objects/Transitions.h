#pragma once

#include "engine/math3d/ColorChannels.h"

namespace kivo::world {

using math3d::ToColor;
using math3d::TruncateColor;

// Exactly `from` at 0, and `to` at 1.
constexpr float Mix(float from, float to, float t) { return from * (1 - t) + to * t; }
constexpr math3d::Color Mix(const math3d::Color &from, const math3d::Color &to, float t) {
    return {Mix(from.r, to.r, t), Mix(from.g, to.g, t), Mix(from.b, to.b, t), Mix(from.a, to.a, t)};
}

// A value that somebody may be fading over time. `target` is what was last set; a fade goes from `from` to `to`, and
// `current` is what shows. Times are the milliseconds of IUtils.
template <class Value>
struct Transition {
    double start = 0;
    float duration = -1; // a fade runs while it is above 0
    Value target{}, from{}, to{}, current{};

    constexpr bool IsFading() const { return duration > 0; }
    // Shows at once, unless a fade runs.
    constexpr void SetTarget(const Value &value) {
        target = value;
        if (!IsFading()) from = to = current = value;
    }

    // From what shows now; the target stays. Without a duration the value shows at once.
    constexpr void FadeTo(const Value &value, double now, float milliseconds) {
        from = current, to = value;
        start = now, duration = milliseconds;
        if (!IsFading()) current = to;
    }
    constexpr void FadeBack(double now, float milliseconds) { FadeTo(target, now, milliseconds); }
    // False when no fade runs any more; one that ends leaves its last value showing.
    constexpr bool Advance(double now) {
        if (!IsFading()) return false;
        const auto share = float((now - start) / duration);
        current = share < 1 ? Mix(from, to, share > 0 ? share : 0) : to;
        if (share >= 1) duration = -1;
        return IsFading();
    }
    // Back at the target, at once.
    constexpr void Settle() {
        duration = -1;
        SetTarget(target);
    }
};

using FloatTransition = Transition<float>;

struct ColorTransition : Transition<math3d::Color> {
    constexpr ColorTransition() {
        SetTarget(math3d::Color{0, 0, 0, 1});
        current = {1, 1, 1, 1};
    }
    constexpr explicit ColorTransition(math3d::Color32 packed) { SetTarget(packed); }

    using Transition::SetTarget;
    constexpr void SetTarget(math3d::Color32 packed) { SetTarget(ToColor(packed)); }
};

} // namespace kivo::world
