/*
 * Runs the stages of a texture shader in software, one 32-bit pixel at a time. FindStageCode turns
 * a small type number into a packed code, GetStageParamKind tells which parameters that code
 * takes, and RunStage executes it. For each pixel, RunStage takes the source pixel or a constant
 * color, lets Compute transform red, green and blue, and mixes the result into the target with
 * Blend and BlendAlpha. Separate groups of four bits in the code select the operation, the color
 * blend and the alpha blend.
 */
#include "engine/render/resource/TextureStages.h"

#include "engine/kvimage/SurfaceData.h"

#include <algorithm>
#include <cstring>

namespace kivo::render {
namespace {

constexpr uint32_t kTypicalStages[] = {
    TSOP_ZERO,
    TSOP_TEXTURE + TSBLEND_RGB_COPY + TSBLEND_A_COPY,
    TSOP_TEXTURE + TSBLEND_RGB_COPY,
    TSOP_TEXTURE + TSBLEND_RGB_LERP,
    TSOP_COLOR + TSBLEND_RGB_ADD,
    TSOP_MUL_COLOR + TSBLEND_RGB_LERP,
    TSOP_CHANGE_HSL + TSBLEND_RGB_LERP,
    TSOP_MUL_MATRIX + TSBLEND_RGB_LERP,
};
constexpr uint32_t kMaxTypes = 16; // larger numbers are codes

constexpr uint32_t kOperation = 0xF0, kBlend = 0xF00, kAlpha = 0xF000;

// --- Numbers: bytes, and fixed-point numbers with 15 fractional bits

constexpr int64_t kOne = 1 << 15;

struct RGB {
    int32_t channels[3]; // red, green, blue from 0 to 255
};

// Written so that NaN becomes 0.
int32_t ToByte(float value) { return value >= 255 ? 255 : value > 0 ? int32_t(value) : 0; }
int32_t GetAlpha(uint32_t pixel) { return int32_t(pixel >> 24); }
RGB Unpack(uint32_t pixel) { return {int32_t(pixel >> 16 & 255), int32_t(pixel >> 8 & 255), int32_t(pixel & 255)}; }
uint32_t Pack(const RGB &color, int32_t alpha) {
    return uint32_t(alpha) << 24 | uint32_t(color.channels[0]) << 16 | uint32_t(color.channels[1]) << 8 |
           uint32_t(color.channels[2]);
}

struct FixedHSL {
    int64_t hue, saturation, lightness; // for the hue, 1 is a full turn and 0 is red
};

FixedHSL ToHSL(const RGB &color) {
    int64_t channels[3];
    std::ranges::transform(color.channels, channels, [](int32_t c) { return c * kOne / 255; });
    const auto [red, green, blue] = channels;
    const int64_t most = std::max({red, green, blue}), least = std::min({red, green, blue});
    const int64_t sum = most + least, range = most - least;
    // Gray leaves here, because below range is a divisor, and for black and white the saturation's
    // divisor would be 0 too.
    if (range == 0) return {0, 0, sum / 2};
    const int64_t saturation = range * kOne / (sum < kOne ? sum : 2 * kOne - sum);
    auto sector = [&](int64_t from, int64_t to, int64_t turn) { return turn + (to - from) * kOne / (6 * range); };
    // Each primary has its place a third of a turn from the next, and the difference of the other
    // two channels moves the hue by up to a sixth either way. Magenta (255, 0, 255) lies at -5461
    // from red, so a full turn is added to keep the hue positive: 27307.
    const int64_t hue = most == red     ? sector(blue, green, green < blue ? kOne : 0)
                        : most == green ? sector(red, blue, kOne / 3)
                                        : sector(green, red, 2 * kOne / 3);
    return {hue, saturation, sum / 2};
}

// Follows one channel around the color circle: it rises from low to high in the first sixth, stays
// there until a half, and falls back until two thirds. One wrap is enough for a hue between 0 and
// 1, because ToRGB shifts it by no more than a third.
int64_t HueToChannel(int64_t low, int64_t high, int64_t hue) {
    if (hue < 0) hue += kOne;
    if (hue > kOne) hue -= kOne;
    if (hue < kOne / 6) return low + ((high - low) * hue * 6 >> 15);
    if (hue < kOne / 2) return high;
    if (hue < kOne * 2 / 3) return low + ((high - low) * (kOne * 2 / 3 - hue) >> 15) * 6;
    return low;
}

RGB ToRGB(const FixedHSL &hsl) {
    const auto [hue, saturation, lightness] = hsl;
    const int64_t product = lightness * saturation >> 15;
    // Pure red has hue 0, saturation 32768 and lightness 16384. That makes high 32768 and low 0,
    // and the shifted hues 10922, 0 and -10922 yield 255, 0 and 0.
    const int64_t high = lightness < kOne / 2 ? lightness + product : lightness + saturation - product;
    const int64_t low = 2 * lightness - high;
    RGB color;
    const int64_t hues[] = {hue + kOne / 3, hue, hue - kOne / 3};
    for (int i = 0; i < 3; ++i) {
        const int64_t channel = saturation ? HueToChannel(low, high, hues[i]) : lightness;
        color.channels[i] = int32_t(std::clamp<int64_t>(channel * 255 >> 15, 0, 255));
    }
    return color;
}

// --- Colors

RGB Multiply(const RGB &color, const TextureStage::Color &factor) {
    RGB result;
    for (size_t i = 0; i < 3; ++i) result.channels[i] = ToByte(float(color.channels[i]) * factor[i]);
    return result;
}

RGB Multiply(const RGB &color, const TextureStage::Matrix &matrix) {
    RGB result;
    // The color is a row vector: each channel sums its own column over the first three rows. The
    // fourth row is an offset in which 1 means 255, and the fourth column is not used.
    for (size_t i = 0; i < 3; ++i) {
        float sum = matrix[12 + i];
        for (size_t row = 0; row < 3; ++row) sum += float(color.channels[row]) / 255 * matrix[4 * row + i];
        result.channels[i] = ToByte(sum * 255);
    }
    return result;
}

RGB Change(const RGB &color, const TextureStage::HSL &change) {
    const FixedHSL hsl = ToHSL(color);
    // The hue is added and the other two are factors, so {0, 32768, 32768} changes nothing.
    // Results beyond 1 are not cut off until ToRGB clamps the channels.
    return ToRGB({(hsl.hue + change[0]) % kOne, hsl.saturation * change[1] >> 15, hsl.lightness * change[2] >> 15});
}

// Parameters never have the wrong type here. If a color or HSL parameter was not set, the result is black.
RGB Compute(const TextureStage &stage, uint32_t source) {
    const RGB color = Unpack(source);
    switch (stage.code & kOperation) {
    case TSOP_MUL_COLOR: {
        const auto *factor = std::get_if<TextureStage::Color>(&stage.params[1]);
        return factor ? Multiply(color, *factor) : RGB{};
    }
    case TSOP_CHANGE_HSL: {
        const auto *change = std::get_if<TextureStage::HSL>(&stage.params[1]);
        return change ? Change(color, *change) : RGB{};
    }
    case TSOP_MUL_MATRIX:
        return Multiply(color, std::get<TextureStage::Matrix>(stage.params[1]));
    default:
        return color;
    }
}

int32_t Blend(uint32_t blend, int32_t target, int32_t color, int32_t alpha) {
    switch (blend) {
    case TSBLEND_RGB_COPY:
        return color;
    case TSBLEND_RGB_LERP:
        // With target 100, color 200 and alpha 128, the weight is 16448 and the result 150. Alpha
        // 255 gives a weight of exactly 32768, so the color then replaces the target without loss.
        return int32_t(((color - target) * (alpha * kOne / 255) + target * kOne) >> 15);
    case TSBLEND_RGB_ADD:
        return std::min(target + color, 255);
    case TSBLEND_RGB_MUL:
        // The shift divides by 256, not 255, so white times white gives 254.
        return color * target >> 8;
    default:
        return target;
    }
}

int32_t BlendAlpha(uint32_t write, int32_t target, int32_t alpha) {
    switch (write) {
    case TSBLEND_A_COPY:
        return alpha;
    case TSBLEND_A_MUL:
        return target * alpha >> 8;
    case TSBLEND_A_MAX:
        return std::max(target, alpha);
    default:
        return target;
    }
}

uint32_t PackColor(const TextureStage::Color &color) {
    return Pack({ToByte(color[0] * 255), ToByte(color[1] * 255), ToByte(color[2] * 255)}, ToByte(color[3] * 255));
}

} // namespace

bool FindStageCode(uint32_t typeOrCode, uint32_t &code) {
    if (typeOrCode < std::size(kTypicalStages)) {
        code = kTypicalStages[typeOrCode];
        return true;
    }
    // The code is stored even when the result is false. Numbers from 8 to 15 are neither types nor
    // codes, unless one equals TSOP_CUSTOM.
    code = typeOrCode;
    return code == TSOP_CUSTOM || (code >= kMaxTypes && code <= 0xFFFF && (code & kOperation) <= TSOP_MUL_MATRIX &&
                                   (code & kBlend) <= TSBLEND_RGB_MUL && (code & kAlpha) <= TSBLEND_A_MAX);
}

StageParamKind GetStageParamKind(uint32_t code, int32_t param) {
    using enum StageParamKind;
    constexpr StageParamKind kinds[][2] = {{None, None},     {Texture, None}, {Color, None},
                                           {Texture, Color}, {Texture, HSL},  {Texture, Matrix}};
    // The operation's four bits pick the row, so 0x30 takes a texture and a color. There are rows
    // for 0 to 5 only, so the code must be one that FindStageCode accepted.
    return code == TSOP_CUSTOM || param < 0 || param > 1 ? None : kinds[(code & kOperation) >> 4][param];
}

void RunStage(const TextureStage &stage, const math3d::IntRect &region, const image::SurfaceData *source,
              image::SurfaceData &target) {
    const auto *color = std::get_if<TextureStage::Color>(&stage.params[0]);
    uint32_t from = color ? PackColor(*color) : 0;
    const uint32_t blend = stage.code & kBlend, write = stage.code & kAlpha;
    const auto [left, top, right, bottom] = region;
    for (int32_t y = top; y < bottom; ++y) {
        const uint8_t *sourceRow = source ? source->GetData() + size_t(y - top) * source->GetPitch() : nullptr;
        uint8_t *pixel = target.GetData() + size_t(y) * target.GetPitch() + size_t(left) * 4;
        for (int32_t x = left; x < right; ++x, pixel += 4) {
            if (source) std::memcpy(&from, sourceRow + size_t(x - left) * 4, 4);
            uint32_t to;
            std::memcpy(&to, pixel, 4);
            const int32_t alpha = GetAlpha(from);
            RGB result = Unpack(to);
            // With alpha 0 a lerp returns the target's color anyway, so Compute can be skipped.
            // The alpha is still blended below.
            if (blend != TSBLEND_RGB_NONE && (blend != TSBLEND_RGB_LERP || alpha)) {
                const RGB computed = Compute(stage, from);
                for (int i = 0; i < 3; ++i)
                    result.channels[i] = Blend(blend, result.channels[i], computed.channels[i], alpha);
            }
            to = Pack(result, BlendAlpha(write, GetAlpha(to), alpha));
            std::memcpy(pixel, &to, 4);
        }
    }
}

} // namespace kivo::render
