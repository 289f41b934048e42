#pragma once

#include "engine/math3d/ColorChannels.h"
#include "engine/world/objects/OverrideStack.h"

namespace kivo::world {

using math3d::ToColor;
using math3d::TruncateColor;

// Exactly `from` at 0, and `to` at 1.
constexpr float Mix(float from, float to, float t) { return from * (1 - t) + to * t; }
constexpr math3d::Color Mix(const math3d::Color &from, const math3d::Color &to, float t) {
    return {Mix(from.r, to.r, t), Mix(from.g, to.g, t), Mix(from.b, to.b, t), Mix(from.a, to.a, t)};
}

// A value that can fade over time. `target` is the value that was set. It stays the same while a caller asks for
// another value by an override. A fade goes from `from` to `to`, and `current` is the visible value. Times are those of
// Scene::GetClock.
template <class Value>
struct Transition {
    double start = 0;
    float duration = -1; // a fade runs while it is above 0
    Value target{}, from{}, to{}, current{};
    OverrideStack<Value> overrides;

    constexpr bool IsFading() const { return duration > 0; }
    // Visible immediately, unless a fade runs.
    constexpr void SetTarget(const Value &value) {
        target = value;
        if (!IsFading()) from = to = current = value;
    }

    // Fades from the current value. Does not change the target. If the duration is 0, the value changes immediately.
    constexpr void FadeTo(const Value &value, double now, float milliseconds) {
        from = current, to = value;
        start = now, duration = milliseconds;
        if (!IsFading()) current = to;
    }
    constexpr void Override(const void *by, const Value &value, double now, float milliseconds) {
        overrides.Add(by, value);
        FadeTo(value, now, milliseconds);
    }
    // Removes the caller's override. If it was the active one, fades back to the previous override or to the target.
    constexpr void RemoveOverride(const void *by, double now, float milliseconds) {
        if (overrides.Remove(by)) FadeTo(overrides.GetActive(target), now, milliseconds);
    }
    // Does the same immediately, and stops any fade.
    constexpr void RemoveOverride(const void *by) {
        overrides.Remove(by);
        duration = -1;
        from = to = current = overrides.GetActive(target);
    }
    // Returns false if no fade runs anymore. After a fade, its last value stays.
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
