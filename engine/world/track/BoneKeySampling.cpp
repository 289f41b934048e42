/*
 * Computes the position, scale and rotation of a bone between two neighboring keys. Sample bundles
 * the request into a Place and passes it to SampleChannel once per channel. The Kind given there
 * supplies the maths, and for rotations the track's Euler order selects it. Cubic curves also use
 * the keys on either side of the pair, which KeysAround collects.
 */
#include "engine/world/track/BoneKeyTrack.h"

#include "engine/world/anim/Slerper.h"

#include <cmath>

namespace kivo::world {

using math3d::kTolerance;
using math3d::Quaternion;
using math3d::Vector3;

namespace {

// With fewer keys, cubic interpolation falls back to linear.
constexpr size_t kMinCubicKeys = 5;

// The two keys around a sample, and their neighbors.
template <class Value>
struct FourKeys {
    Value before, from, to, after;
};

// Needs key + 1 < keys.size(), which SampleChannel has checked. At the ends, a loop wraps around
// and other tracks repeat the end key: with 6 keys and key 4, `after` is key 0 in a loop, else key
// 5.
template <class Value>
FourKeys<Value> KeysAround(const std::vector<Value> &keys, size_t key, bool loop) {
    const size_t last = keys.size() - 1;
    const size_t before = key > 0 ? key - 1 : loop ? last : 0;
    const size_t after = key + 1 < last ? key + 2 : loop ? 0 : last;
    return {keys[before], keys[key], keys[key + 1], keys[after]};
}

Vector3 VectorPart(const Quaternion &q) { return {q.x, q.y, q.z}; }
Quaternion Join(const Vector3 &v, float w) { return {v.x, v.y, v.z, w}; }

Quaternion Slerp(const Quaternion &a, const Quaternion &b, float t, bool shortestPath) {
    Quaternion result;
    result.Slerp(a, b, t, shortestPath);
    return result;
}

// Linear and cubic interpolation for the three kinds of values.

struct Vectors {
    static void Linear(const Vector3 &from, const Vector3 &to, float t, Vector3 &out) { out = from + (to - from) * t; }

    // Catmull-Rom
    static Vector3 Cubic(const FourKeys<Vector3> &keys, float t) {
        // At t = 0 only `from` has a weight and at t = 1 only `to`, so the curve passes through
        // the keys. The values 0, 0, 1, 2 give 0.5 + 0.0625 - 0.125 = 0.4375 at t = 0.5.
        const float t2 = t * t, t3 = t2 * t;
        return keys.from * (2 * t3 - 3 * t2 + 1) + (keys.to - keys.before) * ((t3 - 2 * t2 + t) / 2) +
               keys.to * (3 * t2 - 2 * t3) + (keys.after - keys.from) * ((t3 - t2) / 2);
    }
};

// Treats angles as plain numbers and does not look for the shorter way round: halfway from 6 to
// 0.2 is 3.1. The w is no angle and is copied from the first key.
struct EulerAngles {
    static void Linear(const Quaternion &from, const Quaternion &to, float t, Quaternion &out) {
        out = Join(VectorPart(from) + (VectorPart(to) - VectorPart(from)) * t, from.w);
    }

    static Quaternion Cubic(const FourKeys<Quaternion> &keys, float t) {
        const FourKeys<Vector3> angles = {VectorPart(keys.before), VectorPart(keys.from), VectorPart(keys.to),
                                          VectorPart(keys.after)};
        return Join(Vectors::Cubic(angles, t), keys.from.w);
    }
};

struct Quaternions {
    static void Linear(const Quaternion &from, const Quaternion &to, float t, Quaternion &out) {
        out = Slerper(t)(from, to);
    }

    // Shoemake's spherical quadrangle
    static Quaternion Cubic(const FourKeys<Quaternion> &keys, float t) {
        // Each key takes the sign nearer to its predecessor, so `to` must be compared with the
        // already adjusted `from`. Otherwise the logarithms in Tangent could measure the long way
        // round.
        const Quaternion from = NearestTo(keys.before, keys.from), to = NearestTo(from, keys.to);
        const Quaternion leaving = Tangent(keys.before, from, to);
        const Quaternion arriving = Tangent(from, to, NearestTo(to, keys.after));
        // The last weight is 0 at both ends, where the curve therefore meets the keys, and peaks
        // at 0.5 in the middle.
        return Slerp(Slerp(from, to, t, true), Slerp(leaving, arriving, t, false), 2 * t * (1 - t), false);
    }

private:
    // q and -q are the same rotation.
    static Quaternion NearestTo(const Quaternion &other, const Quaternion &q) {
        return q.Dot(other) < 0 ? Join(-VectorPart(q), -q.w) : q;
    }

    static Vector3 Log(const Quaternion &unit) {
        // Rounding can push w slightly beyond 1, where acos would return NaN. For tiny angles the
        // ratio tends to 1, which also avoids a division by zero.
        const float angle = std::abs(unit.w) < 1 ? std::acos(unit.w) : 0, sine = std::sin(angle);
        return VectorPart(unit) * (sine >= kTolerance ? angle / sine : 1);
    }

    // Undoes Log. A zero vector gives the identity, without dividing by its length.
    static Quaternion Exp(const Vector3 &v) {
        const float angle = v.Length(), sine = std::sin(angle);
        return Join(v * (std::abs(sine) >= kTolerance ? sine / angle : 1), std::cos(angle));
    }

    // If both neighbors are equally far from q in opposite directions, the logarithms cancel and
    // the result is q itself.
    static Quaternion Tangent(const Quaternion &before, const Quaternion &q, const Quaternion &after) {
        const Vector3 ways = Log(UnitProduct(Conjugate(q), after)) + Log(UnitProduct(Conjugate(q), before));
        return UnitProduct(q, Exp(ways * -0.25f));
    }
};

// Out of line, so that SampleChannel, which is inlined for each channel, stays small.
template <class Kind, class Value>
[[gnu::noinline]] Value SampleCubic(const std::vector<Value> &keys, size_t key, float t, bool loop) {
    return Kind::Cubic(KeysAround(keys, key, loop), t);
}

struct Place {
    size_t key;
    float t;
    bool loop;
    Interpolation mode;
};

template <class Kind, class Value>
[[gnu::always_inline]] inline void SampleChannel(const KeyChannel<Value> &channel, const Place &place, Value &out) {
    const std::vector<Value> &keys = channel.keys;
    const size_t key = place.key;
    // Between two equal keys, a position or scale stands still. A cubic curve would make it overshoot.
    const auto rests = [&] { return std::is_same_v<Kind, Vectors> && AreAlike(keys[key], keys[key + 1]); };
    // The size test must come first. It catches channels without keys and the last key, where
    // rests() would read past the end.
    if (key + 1 >= keys.size() || place.t <= 0 || rests())
        out = channel[key];
    else if (place.mode == Interpolation::Cubic && keys.size() >= kMinCubicKeys) [[unlikely]]
        out = SampleCubic<Kind>(keys, key, place.t, place.loop);
    else if (place.mode == Interpolation::Linear || place.mode == Interpolation::Cubic)
        Kind::Linear(keys[key], keys[key + 1], place.t, out);
}

} // namespace

void BoneKeyTrack::Sample(size_t key, float t, TransInfo &out, bool loop, Interpolation mode) const {
    const Place place = {key, t, loop, mode};
    SampleChannel<Vectors>(positions, place, out.position);
    SampleChannel<Vectors>(scales, place, out.scale);
    // Tells the user of `out` whether its rotation holds angles or a quaternion.
    out.eulerOrder = eulerOrder;
    if (eulerOrder)
        SampleChannel<EulerAngles>(rotations, place, out.rotation);
    else
        SampleChannel<Quaternions>(rotations, place, out.rotation);
}

} // namespace kivo::world
