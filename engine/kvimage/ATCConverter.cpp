#include "engine/common/ByteReader.h"
#include "engine/kvimage/BlockFrame.h"
#include "engine/kvimage/Converters.h"
#include "engine/kvimage/PixelFormats.h"

#include <array>
#include <cmath>

namespace kivo::image {

namespace {

// Returns the four colors of a block. They are calculated in floats from 0 to 1 and truncated to bytes, like in the
// format's own decoders.
std::array<uint32_t, 4> MakeColors(const uint8_t *block) {
    uint32_t first = common::LoadNumber<uint16_t>(block), second = common::LoadNumber<uint16_t>(block + 2);
    const std::array<float, 3> a = {float(first & 31) / 31.0f, float(first >> 5 & 31) / 31.0f,
                                    float(first >> 10 & 31) / 31.0f};
    const std::array<float, 3> b = {float(second & 31) / 31.0f, float(second >> 5 & 63) / 63.0f,
                                    float(second >> 11) / 31.0f};
    bool fromBlack = first & 0x8000;
    std::array<uint32_t, 4> colors = {};
    for (uint32_t i = 0; i < 3; ++i) {
        std::array<float, 4> steps = {a[i], std::fabs(a[i] + (b[i] - a[i]) * 0.33333334f),
                                      std::fabs(a[i] + (b[i] - a[i]) * 0.6666667f), b[i]};
        if (fromBlack) steps = {0, std::fabs(a[i] - b[i] * 0.25f), a[i], b[i]};
        for (uint32_t step = 0; step < 4; ++step) colors[step] |= uint32_t(steps[step] * 255.0f) << 8 * i;
    }
    return colors;
}

std::array<uint8_t, 8> MakeAlphas(uint32_t a, uint32_t b) {
    std::array<uint8_t, 8> values = {uint8_t(a), uint8_t(b)};
    uint32_t steps = a < b ? 5 : 7;
    for (uint32_t i = 1; i < steps; ++i) values[i + 1] = uint8_t(((steps - i) * a + i * b) / steps);
    if (a < b) values[7] = 255;
    return values;
}

// `alphaOf(n)` returns the alpha of the n-th pixel.
template <class AlphaOf>
void WritePixels(const uint8_t *colorBlock, uint8_t *pixels, size_t pitch, AlphaOf alphaOf) {
    std::array<uint32_t, 4> colors = MakeColors(colorBlock);
    uint32_t indices = common::LoadNumber<uint32_t>(colorBlock + 4);
    for (uint32_t i = 0; i < 16; ++i) {
        uint32_t pixel = colors[indices >> 2 * i & 3] | uint32_t(alphaOf(i)) << 24;
        std::memcpy(pixels + i / 4 * pitch + i % 4 * 4, &pixel, 4);
    }
}

void DecodeRGB(const uint8_t *block, uint8_t *pixels, size_t pitch) {
    WritePixels(block, pixels, pitch, [](uint32_t) { return 255; });
}

void DecodeExplicitAlpha(const uint8_t *block, uint8_t *pixels, size_t pitch) {
    uint64_t alphas = common::LoadNumber<uint64_t>(block);
    WritePixels(block + 8, pixels, pitch, [alphas](uint32_t i) { return (alphas >> 4 * i & 15) * 17; });
}

void DecodeInterpolatedAlpha(const uint8_t *block, uint8_t *pixels, size_t pitch) {
    uint64_t indices = common::LoadNumber<uint64_t>(block) >> 16;
    std::array<uint8_t, 8> alphas = MakeAlphas(block[0], block[1]);
    WritePixels(block + 8, pixels, pitch, [&](uint32_t i) { return alphas[indices >> 3 * i & 7]; });
}

} // namespace

std::shared_ptr<SurfaceData> ConvertATC(const SurfaceData &source, PixelFormat target) {
    switch (source.GetPixelFormat().GetCompressionType()) {
    case CompressionType::ATC_RGB:
        return DecodeBlocks<4, DecodeRGB>(source, target);
    case CompressionType::ATC_RGBA_EXPLICIT_ALPHA:
        return DecodeBlocks<4, DecodeExplicitAlpha>(source, target);
    default:
        return DecodeBlocks<4, DecodeInterpolatedAlpha>(source, target);
    }
}

} // namespace kivo::image
