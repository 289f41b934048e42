#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Vector.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <tuple>
#include <vector>

namespace kivo::world {

// What a curve does with a time outside its span. These values are stored in files. Any other value leaves the time
// unchanged.
enum class ChangeType : int32_t {
    Clamp = 0,
    NormalizedWrap = 1, // this and the next one first limit the time to 1
    NormalizedPingPong = 2,
    Wrap = 3,
    PingPong = 4, // runs between 0 and the period, wherever the span starts
};

// The time axis of a curve. Its span always includes 0: keys at 1 and 2 give a period of 2.
class CurveSpan {
public:
    ChangeType changeType = ChangeType::Clamp;

    float GetMinTime() const { return minTime_; }
    float GetPeriod() const { return maxTime_ - minTime_; }

    // `time` is a double, because a curve may repeat for days.
    float MapTime(double time) const {
        return changeType == ChangeType::Clamp ? std::clamp(float(time), minTime_, maxTime_) : Repeat(time);
    }
    // Returns the mapped time as a fraction of the span, or `time` itself if the period is 0.
    float NormalizedTime(double time) const {
        return GetPeriod() > 0 ? (MapTime(time) - minTime_) / GetPeriod() : time;
    }

protected:
    void Widen(float time) { minTime_ = std::min(minTime_, time), maxTime_ = std::max(maxTime_, time); }

private:
    float Repeat(double time) const;

    float minTime_ = 0, maxTime_ = 0;
};

// Traits of the values of a curve: the value of a curve without keys, the interpolation, and the order.
template <class Value>
struct CurveValue {
    static constexpr Value kNone = {};

    static Value Mix(const Value &a, const Value &b, float t) { return a + (b - a) * t; }
    static auto Rank(float value) { return value; }
    static auto Rank(const math3d::Vector3 &v) { return std::tuple(v.x, v.y, v.z); }
};

template <>
struct CurveValue<bool> {
    static constexpr bool kNone = false;

    static bool Mix(bool a, bool, float) { return a; }
    static bool Rank(bool value) { return value; }
};

template <>
struct CurveValue<math3d::Color32> {
    static constexpr math3d::Color32 kNone = 0xFFFFFFFF;

    static math3d::Color32 Mix(math3d::Color32 a, math3d::Color32 b, float t) {
        a.Lerp(a, b, t);
        return a;
    }
    static uint32_t Rank(math3d::Color32 color) { return color.value; }
};

// A value over time, interpolated linearly between keys. A plain value, which any thread can sample.
// Hot path: a sample costs one binary search.
template <class Value>
class BasicKeyCurve : public CurveSpan {
public:
    struct Key {
        float time;
        Value value;
    };

    // Replaces the key if there is one at exactly that time. Ignores a time that is not finite.
    void AddKey(float time, const Value &value);
    void Reserve(size_t count) { keys_.reserve(count); }

    int GetKeyCount() const { return int(keys_.size()); }
    std::span<const Key> GetKeys() const { return keys_; } // by time
    bool GetKey(size_t index, float &time, Value &value) const {
        if (index < keys_.size()) time = keys_[index].time, value = keys_[index].value;
        return index < keys_.size();
    }
    // Smallest and largest value that was ever added, even if it has been replaced.
    const Value &GetMinValue() const { return minValue_; }
    const Value &GetMaxValue() const { return maxValue_; }

    // Sample, SampleNormalized and Evaluate return zero, false or white if there are no keys.
    Value Sample(double time) const { return Evaluate(changeType == ChangeType::Clamp ? float(time) : MapTime(time)); }
    // Samples at a fraction of the span. Clamps `fraction` to 0..1.
    Value SampleNormalized(float fraction) const {
        return Sample(GetMinTime() + std::clamp(fraction, 0.f, 1.f) * GetPeriod());
    }
    // Samples without mapping the time. Outside the keys, this gives the first or last value.
    Value Evaluate(float time) const {
        const auto after =
            std::upper_bound(keys_.begin(), keys_.end(), time, [](float t, const Key &key) { return t < key.time; });
        if (after == keys_.begin()) return keys_.empty() ? Values::kNone : after->value;
        const Key &before = after[-1];
        if (after == keys_.end()) return before.value;
        return Values::Mix(before.value, after->value, (time - before.time) / (after->time - before.time));
    }

private:
    using Values = CurveValue<Value>;

    std::vector<Key> keys_;
    Value minValue_ = Values::kNone, maxValue_ = Values::kNone;
};

using KeyCurve = BasicKeyCurve<float>;
using ColorKeyCurve = BasicKeyCurve<math3d::Color32>;
using VectorKeyCurve = BasicKeyCurve<math3d::Vector3>;
using BoolCurve = BasicKeyCurve<bool>; // holds a key's value until the next key

template <class Value>
void BasicKeyCurve<Value>::AddKey(float time, const Value &value) {
    if (!std::isfinite(time)) return;
    const Key key = {time, value};
    const auto found = std::ranges::lower_bound(keys_, time, {}, &Key::time);
    if (found != keys_.end() && found->time == time)
        *found = key;
    else
        keys_.insert(found, key);
    Widen(time);
    if (keys_.size() == 1 || Values::Rank(key.value) < Values::Rank(minValue_)) minValue_ = key.value;
    if (keys_.size() == 1 || Values::Rank(maxValue_) < Values::Rank(key.value)) maxValue_ = key.value;
}

} // namespace kivo::world
