/*
 * Computes easing curves that lead from a start value to an end value over a duration. Most modes
 * are built by templates from a shape, a function with shape(0) = 0 and shape(1) = 1; the
 * exponential and elastic ones have formulas of their own. All of them end up in one table, whose
 * index is the mode number. A name is turned into that number once, and Ease then looks up the
 * function and applies it to each component.
 */
#include "engine/utils/curves/Ease.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numbers>

namespace curve {

namespace {

constexpr double kPi = std::numbers::pi;

// Most modes use one curve from 0 to 1: as it is (in), reversed (out), or both, one after the other.
using Shape = double(double);

template <Shape shape>
double In(double t, double b, double c, double d) {
    return b + c * shape(t / d);
}

// Runs the shape backwards from the end. For Quad at a quarter of the time, this gives 1 - 0.75^2
// = 0.4375 of the change, where In gives 0.0625.
template <Shape shape>
double Out(double t, double b, double c, double d) {
    return b + c - c * shape(1 - t / d);
}

// Each half covers half the change at double speed, and both meet at b + c / 2. For Quad at t =
// 0.75 of 1, Out gets time 0.5 and yields 0.5 + 0.5 * 0.75 = 0.875.
template <Shape shape>
double InOut(double t, double b, double c, double d) {
    return t < d / 2 ? In<shape>(2 * t, b, c / 2, d) : Out<shape>(2 * t - d, b + c / 2, c / 2, d);
}

// Takes finished functions instead of a shape, so that the exponential and elastic modes can use
// it too.
template <EaseFunction out, EaseFunction in>
double OutIn(double t, double b, double c, double d) {
    return t < d / 2 ? out(2 * t, b, c / 2, d) : in(2 * t - d, b + c / 2, c / 2, d);
}

double Linear(double u) { return u; }
double Quad(double u) { return u * u; }
double Cubic(double u) { return u * u * u; }
double Quart(double u) { return u * u * u * u; }
double Quint(double u) { return u * u * u * u * u; }
double Sine(double u) { return 1 - std::cos(u * kPi / 2); }
// A quarter circle. Above u = 1 the root is NaN, so the time must not exceed the duration.
double Circ(double u) { return 1 - std::sqrt(1 - u * u); }

// Dips below 0 before it rises. The two-way mode dips further.
constexpr double kOvershoot = 1.70158, kTwoWayOvershoot = kOvershoot * 1.525 * 1.525;
// Negative until u is about 0.63, for example -0.088 at 0.5, and exactly 1 at the end.
double Back(double u) { return u * u * ((kOvershoot + 1) * u - kOvershoot); }
double TwoWayBack(double u) { return u * u * ((kTwoWayOvershoot + 1) * u - kTwoWayOvershoot); }

// Rises in four jumps, each higher than the last.
double Bounce(double u) {
    struct Jump {
        double end, middle, floor;
    };
    // Each jump is a piece of the parabola x^2, moved to `middle` and raised by `floor`. Adjacent
    // pieces both reach 1 where they meet, so the result touches 0 there.
    static constexpr Jump jumps[] = {{1, 0, 0}, {2, 1.5, 0.75}, {2.5, 2.25, 0.9375}, {INFINITY, 2.625, 0.984375}};
    // Time runs backwards here, because the shape is the "in" form. u = 0.5 gives x = 1.375, which
    // falls into the second jump: 1 - (0.125^2 + 0.75) = 0.234.
    const double x = (1 - u) * 2.75;
    // The search leaves out the last jump, so a failed search ends on it and never past the array.
    const Jump &jump = *std::find_if(std::begin(jumps), std::end(jumps) - 1, [&](const Jump &j) { return x < j.end; });
    return 1 - ((x - jump.middle) * (x - jump.middle) + jump.floor);
}

// An exponential curve never reaches 0. The small constants in the formulas correct this.
double InExpo(double t, double b, double c, double d) {
    // Just after the start the power is about 2^-10 = 0.00098, which the 0.001 cancels almost
    // completely.
    return t == 0 ? b : b + c * std::exp2(10 * (t / d - 1)) - 0.001 * c;
}

double OutExpo(double t, double b, double c, double d) {
    return t == d ? b + c : b + 1.001 * c * (1 - std::exp2(-10 * t / d));
}

double InOutExpo(double t, double b, double c, double d) {
    if (t == 0) return b;
    if (t == d) return b + c;
    // Runs from -1 to 1, with the halves meeting at 0.
    const double v = 2 * t / d - 1;
    return v < 0 ? b + c / 2 * std::exp2(10 * v) - 0.0005 * c : b + 1.0005 * c / 2 * (2 - std::exp2(-10 * v));
}

// A sine wave whose period is three times the duration.
double Wave(double time, double change, double duration) {
    const double period = 3 * duration;
    double amplitude = change, shift = period / 4;
    // For tiny changes the amplitude stays at 0.001, which avoids 0 / 0 and keeps the argument of
    // asin within -1 to 1. In both cases the wave is -change at time 0.
    if (std::abs(change) <= 0.001) {
        amplitude = 0.001;
        shift = period / (2 * kPi) * std::asin(change / amplitude);
    }
    return amplitude * std::sin((time - shift) * 2 * kPi / period);
}

double InElastic(double t, double b, double c, double d) {
    if (t == 0) return b;
    if (t == d) return b + c;
    // At t = d the wave is -c and the factor 1, which leads to b + c. Towards the start the factor
    // shrinks to 2^-10.
    return b - std::exp2(10 * (t / d - 1)) * Wave(t - d, c, d);
}

double OutElastic(double t, double b, double c, double d) {
    if (t == 0) return b;
    if (t == d) return b + c;
    return b + c + std::exp2(-10 * t / d) * Wave(t, c, d);
}

double InOutElastic(double t, double b, double c, double d) {
    if (t == 0) return b;
    if (t == d) return b + c;
    // Halving the wave makes both branches give b + c / 2 at w = 0.
    const double w = 2 * t / d - 1, wave = 0.5 * Wave(w * d, c, d);
    return w < 0 ? b - std::exp2(10 * w) * wave : b + c + std::exp2(-10 * w) * wave;
}

struct Mode {
    std::string_view name;
    EaseFunction *function;
};

// The position is the mode number, so "inQuad" is 1 and "inExpo" is 21. Inserting or moving an
// entry changes the numbers of those after it.
constexpr Mode kModes[] = {
    {"linear", In<Linear>},
    {"inQuad", In<Quad>},
    {"outQuad", Out<Quad>},
    {"inOutQuad", InOut<Quad>},
    {"outInQuad", OutIn<Out<Quad>, In<Quad>>},
    {"inCubic", In<Cubic>},
    {"outCubic", Out<Cubic>},
    {"inOutCubic", InOut<Cubic>},
    {"outInCubic", OutIn<Out<Cubic>, In<Cubic>>},
    {"inQuart", In<Quart>},
    {"outQuart", Out<Quart>},
    {"inOutQuart", InOut<Quart>},
    {"outInQuart", OutIn<Out<Quart>, In<Quart>>},
    {"inQuint", In<Quint>},
    {"outQuint", Out<Quint>},
    {"inOutQuint", InOut<Quint>},
    {"outInQuint", OutIn<Out<Quint>, In<Quint>>},
    {"inSine", In<Sine>},
    {"outSine", Out<Sine>},
    {"inOutSine", InOut<Sine>},
    {"outInSine", OutIn<Out<Sine>, In<Sine>>},
    {"inExpo", InExpo},
    {"outExpo", OutExpo},
    {"inOutExpo", InOutExpo},
    {"outInExpo", OutIn<OutExpo, InExpo>},
    {"inCirc", In<Circ>},
    {"outCirc", Out<Circ>},
    {"inOutCirc", InOut<Circ>},
    {"outInCirc", OutIn<Out<Circ>, In<Circ>>},
    {"inElastic", InElastic},
    {"outElastic", OutElastic},
    {"inOutElastic", InOutElastic},
    {"outInElastic", OutIn<OutElastic, InElastic>},
    {"inBack", In<Back>},
    {"outBack", Out<Back>},
    {"inOutBack", InOut<TwoWayBack>},
    {"outInBack", OutIn<Out<Back>, In<Back>>},
    {"inBounce", In<Bounce>},
    {"outBounce", Out<Bounce>},
    {"inOutBounce", InOut<Bounce>},
    {"outInBounce", OutIn<Out<Bounce>, In<Bounce>>},
};

} // namespace

int EaseModeFromName(std::string_view name) {
    const auto *mode =
        std::find_if(std::begin(kModes), std::end(kModes), [&](const Mode &m) { return m.name == name; });
    return mode == std::end(kModes) ? -1 : int(mode - kModes);
}

EaseFunction *GetEaseFunction(int mode) {
    // Also covers -1, the result of EaseModeFromName for unknown names.
    return mode >= 0 && mode < int(std::size(kModes)) ? kModes[mode].function : nullptr;
}

C_Vector4 Ease(int mode, float time, const C_Vector4 &from, const C_Vector4 &to, float duration) {
    const EaseFunction *function = GetEaseFunction(mode);
    if (!function) return {};
    // The functions take the change, not the end value: from 2 to 6, "linear" gets a change of 4
    // and returns 3 after a quarter of the time.
    const auto ease = [&](float a, float b) { return float(function(time, a, b - a, duration)); };
    return {ease(from.x, to.x), ease(from.y, to.y), ease(from.z, to.z), ease(from.w, to.w)};
}

} // namespace curve
