#include "engine/kvimage/AlphaUse.h"
#include "engine/kvimage/Surface.h"
#include "engine/kvimage/SurfaceDataBitmap.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <emmintrin.h>
#include <vector>

namespace kivo::image {

namespace {

bool HasByteChannels(PixelFormat format) {
    PixelFormatDesc desc;
    const auto isByte = [](const ChannelDesc &c) { return c == ChannelDesc{c.kind, 8, false, false}; };
    return format.Decode(desc) && !desc.compressed &&
           std::all_of(desc.channels.begin(), desc.channels.begin() + format.GetChannelCount(), isByte);
}

// Averages four pixels for each new one.
template <size_t channels>
void Halve(const SurfaceData &from, SurfaceData &to) {
    const size_t pitch = from.GetPitch(), width = to.GetWidth();
    for (size_t y = 0; y < to.GetHeight(); ++y) {
        const uint8_t *in = from.GetData() + 2 * y * pitch;
        uint8_t *__restrict out = to.GetData() + y * to.GetPitch();
        for (size_t x = 0; x < width; ++x, in += 2 * channels, out += channels)
            for (size_t i = 0; i < channels; ++i)
                out[i] = uint8_t((in[i] + in[channels + i] + in[pitch + i] + in[pitch + channels + i] + 2) / 4);
    }
}

// The pixels along a side that one pixel of the next level covers, and their weights. If the side is odd, there are
// three.
struct Covered {
    size_t first, count;
    std::array<float, 3> shares;
};

Covered GetCovered(size_t place, size_t side) {
    if (side == 1) return {0, 1, {1}};
    if (side % 2 == 0) return {2 * place, 2, {0.5f, 0.5f}};
    const auto all = float(side), half = float(side / 2), before = float(place);
    return {2 * place, 3, {(half - before) / all, half / all, (before + 1) / all}};
}

__m128 ReadPixel(const uint8_t *bytes) {
    int32_t packed;
    std::memcpy(&packed, bytes, sizeof packed);
    const __m128i zero{};
    return _mm_cvtepi32_ps(_mm_unpacklo_epi16(_mm_unpacklo_epi8(_mm_cvtsi32_si128(packed), zero), zero));
}

void WritePixel(__m128 pixel, uint8_t *bytes) {
    const __m128i words = _mm_packs_epi32(_mm_cvtps_epi32(pixel), __m128i{});
    const int32_t packed = _mm_cvtsi128_si32(_mm_packus_epi16(words, words));
    std::memcpy(bytes, &packed, sizeof packed);
}

// Weights colors by their alpha, which is the last byte. Otherwise the hidden color of transparent pixels would become
// a fringe around leaves. If all pixels are transparent, the hidden color remains.
template <bool hasEvenSides> // even sides take half the time
void HalveWithAlpha(const SurfaceData &from, SurfaceData &to) {
    constexpr float kMinWeight = 0.25f;
    const size_t pitch = from.GetPitch();
    std::vector<Covered> columns;
    for (size_t x = 0; x < to.GetWidth(); ++x) columns.push_back(GetCovered(x, from.GetWidth()));
    for (size_t y = 0; y < to.GetHeight(); ++y) {
        const Covered rows = GetCovered(y, from.GetHeight());
        const uint8_t *first = from.GetData() + rows.first * pitch;
        uint8_t *__restrict out = to.GetData() + y * to.GetPitch();
        for (const Covered &column : columns) {
            __m128 color{};
            float weight = 0;
            for (size_t j = 0; j < (hasEvenSides ? 2 : rows.count); ++j) {
                const uint8_t *in = first + j * pitch + column.first * 4;
                for (size_t i = 0; i < (hasEvenSides ? 2 : column.count); ++i, in += 4) {
                    const float counts = rows.shares[j] * column.shares[i] * (float(in[3]) + kMinWeight);
                    color += counts * ReadPixel(in);
                    weight += counts;
                }
            }
            WritePixel(color * (1 / weight), out);
            out[3] = uint8_t(weight - kMinWeight + 0.5f);
            out += 4;
        }
    }
}

// Gives transparent pixels the color of their neighbors, because the GPU interpolates between pixels. Uses the four
// sides if one of them is visible, otherwise the corners. The image wraps around at its edges.
void SpreadColors(SurfaceData &level) {
    const size_t width = level.GetWidth(), height = level.GetHeight(), pitch = level.GetPitch();
    uint8_t *pixels = level.GetData();
    for (size_t y = 0; y < height; ++y) {
        uint8_t *row = pixels + y * pitch;
        const uint8_t *above = pixels + (y ? y - 1 : height - 1) * pitch, *below = pixels + (y + 1) % height * pitch;
        for (size_t x = 0, left = 4 * (width - 1); x < 4 * width; left = x, x += 4) {
            if (row[x + 3]) continue;
            const size_t right = x + 4 < 4 * width ? x + 4 : 0;
            const uint8_t *const sides[] = {row + left, row + right, above + x, below + x};
            const uint8_t *const corners[] = {above + left, above + right, below + left, below + right};
            for (const auto &four : {sides, corners}) {
                const int weight = four[0][3] + four[1][3] + four[2][3] + four[3][3];
                if (!weight) continue;
                __m128 color{};
                for (size_t i = 0; i < 4; ++i) color += float(four[i][3]) * ReadPixel(four[i]);
                WritePixel(color * (1 / float(weight)), row + x);
                row[x + 3] = 0;
                break;
            }
        }
    }
}

} // namespace

void FixAlphaEdges(SurfaceData &picture, bool mayBePremultiplied) {
    if (HasMatteColor(picture, mayBePremultiplied)) SpreadColors(picture);
}

std::shared_ptr<SurfaceData> ResizeToNextMip(const SurfaceData &data) {
    return ResizeToNextMip(data, AlphaUse::Of(data));
}

// FreeImage's filter takes four times as long, so it is only used for odd sides and for other formats.
std::shared_ptr<SurfaceData> ResizeToNextMip(const SurfaceData &data, const AlphaUse &use) {
    constexpr void (*kHalve[])(const SurfaceData &, SurfaceData &) = {Halve<1>, Halve<2>, Halve<3>, Halve<4>};
    const PixelFormat format = data.GetPixelFormat();
    const uint32_t width = data.GetWidth(), height = data.GetHeight();
    if (width <= 1 && height <= 1) return nullptr;
    const bool hasEvenSides = width % 2 == 0 && height % 2 == 0, hasAlpha = EndsWithAlpha(format);
    void (*halve)(const SurfaceData &, SurfaceData &) = nullptr;
    if (hasAlpha && use.hidesColor)
        halve = hasEvenSides ? HalveWithAlpha<true> : HalveWithAlpha<false>;
    else if (hasEvenSides && HasByteChannels(format))
        halve = kHalve[format.GetChannelCount() - 1];
    const std::shared_ptr<SurfaceData> half =
        halve ? SurfaceDataBitmap::Create(HalfSize(width), HalfSize(height), format, 2)
              : data.Resize(HalfSize(width), HalfSize(height));
    if (!half) return nullptr;
    if (halve) halve(data, *half);
    if (hasAlpha && use.hidesColor) SpreadColors(*half);
    if (hasAlpha) PreserveAlphaCoverage(*half, use.alphaCoverage);
    return half;
}

} // namespace kivo::image
