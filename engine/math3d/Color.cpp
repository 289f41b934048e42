#include "engine/math3d/Color.h"

#include <algorithm>

namespace kivo::math3d {

namespace {

uint8_t ToByte(float channel) {
    // Written so that NaN becomes 0.
    const float inRange = channel > 0 ? std::min(channel, 1.f) : 0;
    return uint8_t(inRange * 255 + 0.5f);
}

uint8_t Mix(uint8_t a, uint8_t b, float t) {
    const float mixed = a + (b - a) * t;
    return uint8_t(mixed > 0 ? std::min(mixed, 255.f) : 0);
}

} // namespace

Color32 Color::ToARGB32() const { return {ToByte(a), ToByte(r), ToByte(g), ToByte(b)}; }

void Color32::Lerp(Color32 a, Color32 b, float t) {
    *this = {Mix(a.Alpha(), b.Alpha(), t), Mix(a.Red(), b.Red(), t), Mix(a.Green(), b.Green(), t),
             Mix(a.Blue(), b.Blue(), t)};
}

} // namespace kivo::math3d
