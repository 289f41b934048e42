#pragma once

#include "engine/math3d/ColorChannels.h"
#include "engine/world/objects/Wishes.h"

namespace kivo::world {

using math3d::ToColor;
using math3d::TruncateColor;

// Exactly `from` at 0, and `to` at 1.
constexpr float Mix(float from, float to, float t) { return from * (1 - t) + to * t; }
constexpr math3d::Color Mix(const math3d::Color &from, const math3d::Color &to, float t) {
    return {Mix(from.r, to.r, t), Mix(from.g, to.g, t), Mix(from.b, to.b, t), Mix(from.a, to.a, t)};
}

// A value that somebody may be fading over time. `target` is what was last set, and stays when somebody wishes for
// another value; a fade goes from `from` to `to`, and `current` is what shows. Times are those of Scene::GetClock.
template <class Value>
struct Transition {
    double start = 0;
    float duration = -1; // a fade runs while it is above 0
    Value target{}, from{}, to{}, current{};
    Wishes<Value> wishes;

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
    constexpr void Wish(const void *by, const Value &value, double now, float milliseconds) {
        wishes.Add(by, value);
        FadeTo(value, now, milliseconds);
    }
    // Back to the wish before his, or to the target. Nothing fades when somebody else's is heard.
    constexpr void Withdraw(const void *by, double now, float milliseconds) {
        if (wishes.Remove(by)) FadeTo(wishes.Hear(target), now, milliseconds);
    }
    // The same at once, whatever fades.
    constexpr void Withdraw(const void *by) {
        wishes.Remove(by);
        duration = -1;
        from = to = current = wishes.Hear(target);
    }
    // False when no fade runs any more; one that ends leaves its last value showing.
    constexpr bool Advance(double now) {
        if (!IsFading()) return false;
        const auto share = float((now - start) / duration);
        current = share < 1 ? Mix(from, to, share > 0 ? share : 0) : to;
        if (share >= 1) duration = -1;
        return IsFading();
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
