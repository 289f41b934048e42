#include "engine/common/ByteReader.h"
#include "engine/kvimage/BlockFrame.h"
#include "engine/kvimage/Converters.h"
#include "engine/kvimage/PixelFormats.h"

#include <array>
#include <cmath>

namespace kivo::image {

namespace {

constexpr uint32_t kOpaque = 0xFF000000;

using Colors = std::array<uint32_t, 4>;
using Channel = std::array<uint8_t, 8>;

uint32_t Load32(const uint8_t *bytes) { return common::LoadNumber<uint32_t>(bytes); }
uint64_t Load64(const uint8_t *bytes) { return common::LoadNumber<uint64_t>(bytes); }

// Three channels in one number. Each has enough bits for the sum of three bytes, multiplied by 683.
constexpr uint32_t kLane = 21;
constexpr uint64_t kLanes = 1 | uint64_t(1) << kLane | uint64_t(1) << 2 * kLane;

// Spreads a 5-6-5 color over three lanes of 8 bits. The low bits are copies of the high bits. The lowest lane is blue,
// or red with `rgbaOrder`.
template <bool rgbaOrder>
uint64_t Spread(uint32_t c) {
    uint64_t red = (c >> 8 & 0xF8) | c >> 13, green = (c >> 3 & 0xFC) | (c >> 9 & 3),
             blue = (c << 3 & 0xF8) | (c >> 2 & 7);
    return (rgbaOrder ? red : blue) | green << kLane | (rgbaOrder ? blue : red) << 2 * kLane;
}

uint32_t Pack(uint64_t lanes) {
    return uint32_t((lanes & 0xFF) | (lanes >> (kLane - 8) & 0xFF00) | (lanes >> (2 * kLane - 16) & 0xFF0000));
}

// x / 3 for each lane. Exact up to 765.
uint64_t Third(uint64_t lanes) { return lanes * 683 >> 11 & kLanes * 0xFF; }

template <bool rgbaOrder>
Colors MakeColors(const uint8_t *block) {
    uint32_t ends = Load32(block), first = ends & 0xFFFF, second = ends >> 16;
    uint64_t a = Spread<rgbaOrder>(first), b = Spread<rgbaOrder>(second);
    // Calculate both variants, because that is cheaper than an unpredictable branch.
    uint32_t third = Pack(Third(2 * a + b)), half = Pack((a + b) >> 1 & kLanes * 0xFF);
    uint32_t all = first > second ? ~0u : 0;
    return {Pack(a) | kOpaque, Pack(b) | kOpaque, (third & all) | (half & ~all) | kOpaque,
            (Pack(Third(a + 2 * b)) | kOpaque) & all};
}

// Returns eight steps from one end value to the other. If the first end value is not larger, returns six steps, 0, and
// 255.
Channel MakeChannel(const uint8_t *block) {
    uint32_t a = block[0], b = block[1];
    Channel values = {uint8_t(a), uint8_t(b)};
    if (b < a) {
        for (uint32_t i = 1; i < 7; ++i) values[i + 1] = uint8_t(((7 - i) * a + i * b + 3) / 7);
    } else {
        for (uint32_t i = 1; i < 5; ++i) values[i + 1] = uint8_t(((5 - i) * a + i * b + 2) / 5);
        values[7] = 255;
    }
    return values;
}

void Store(uint8_t *pixels, size_t pitch, uint32_t index, uint32_t pixel) {
    std::memcpy(pixels + index / 4 * pitch + index % 4 * 4, &pixel, 4);
}

// Four pixels, which the compiler keeps in one register.
using Row [[gnu::vector_size(16)]] = uint32_t;

// Hot path: most textures have this format. Selects the colors by the two bits of each index, without table lookups.
template <bool rgbaOrder>
void DecodeDXT1(const uint8_t *block, uint8_t *pixels, size_t pitch) {
    Colors colors = MakeColors<rgbaOrder>(block);
    uint32_t toSecond = colors[0] ^ colors[1], toThird = colors[0] ^ colors[2];
    uint32_t toFourth = toSecond ^ colors[2] ^ colors[3]; // when both bits are set
    Row indices = Row{} + Load32(block + 4);
    Row low = {1, 4, 16, 64};
    for (int y = 0; y < 4; ++y, pixels += pitch, low <<= 8) {
        Row high = low << 1;
        Row hasLow = Row((indices & low) == low), hasHigh = Row((indices & high) == high);
        Row row = colors[0] ^ (hasLow & toSecond) ^ (hasHigh & toThird) ^ (hasLow & hasHigh & toFourth);
        std::memcpy(pixels, &row, sizeof row);
    }
}

template <bool rgbaOrder>
void DecodeDXT3(const uint8_t *block, uint8_t *pixels, size_t pitch) {
    Colors colors = MakeColors<rgbaOrder>(block + 8);
    uint64_t alphas = Load64(block);
    uint32_t indices = Load32(block + 12);
    for (uint32_t i = 0; i < 16; ++i, indices >>= 2, alphas >>= 4)
        Store(pixels, pitch, i, (colors[indices & 3] & ~kOpaque) | uint32_t(alphas & 15) * 17 << 24);
}

template <bool rgbaOrder>
void DecodeDXT5(const uint8_t *block, uint8_t *pixels, size_t pitch) {
    Colors colors = MakeColors<rgbaOrder>(block + 8);
    Channel alphas = MakeChannel(block);
    uint64_t alphaIndices = Load64(block) >> 16;
    uint32_t indices = Load32(block + 12);
    for (uint32_t i = 0; i < 16; ++i, indices >>= 2, alphaIndices >>= 3)
        Store(pixels, pitch, i, (colors[indices & 3] & ~kOpaque) | uint32_t(alphas[alphaIndices & 7]) << 24);
}

// Returns the z component of a unit vector.
uint32_t MakeZ(uint8_t x, uint8_t y) {
    float u = float(x) / 255.0f, v = float(y) / 255.0f;
    float rest = 1.0f - u * u - v * v;
    return rest < 0 ? 0 : uint32_t(255.0f * float(std::sqrt(double(rest))));
}

void Decode3DCX(const uint8_t *block, uint8_t *pixels, size_t pitch) {
    Channel values = MakeChannel(block);
    uint64_t indices = Load64(block) >> 16;
    for (uint32_t i = 0; i < 16; ++i, indices >>= 3) Store(pixels, pitch, i, values[indices & 7] * 0x01010101u);
}

void Decode3DCXY(const uint8_t *block, uint8_t *pixels, size_t pitch) {
    Channel ys = MakeChannel(block), xs = MakeChannel(block + 8);
    uint64_t yIndices = Load64(block) >> 16, xIndices = Load64(block + 8) >> 16;
    for (uint32_t i = 0; i < 16; ++i, yIndices >>= 3, xIndices >>= 3) {
        uint8_t x = xs[xIndices & 7], y = ys[yIndices & 7];
        Store(pixels, pitch, i, kOpaque | uint32_t(x) << 16 | uint32_t(y) << 8 | MakeZ(x, y));
    }
}

template <bool rgbaOrder>
std::shared_ptr<SurfaceData> DecodeDXT(const SurfaceData &source, PixelFormat target) {
    switch (source.GetPixelFormat().GetCompressionType()) {
    case CompressionType::DXT1:
    case CompressionType::DXT1_A1:
        return DecodeBlocks<4, DecodeDXT1<rgbaOrder>>(source, target);
    case CompressionType::DXT3:
        return DecodeBlocks<4, DecodeDXT3<rgbaOrder>>(source, target);
    case CompressionType::DXT5:
        return DecodeBlocks<4, DecodeDXT5<rgbaOrder>>(source, target);
    default:
        return nullptr;
    }
}

} // namespace

std::shared_ptr<SurfaceData> ConvertDXTC(const SurfaceData &source, PixelFormat target) {
    return target == PF_A8B8G8R8 ? DecodeDXT<true>(source, target) : DecodeDXT<false>(source, target);
}

std::shared_ptr<SurfaceData> Convert3DC(const SurfaceData &source, PixelFormat target) {
    if (source.GetPixelFormat() == PF_3DC_X) return DecodeBlocks<4, Decode3DCX>(source, target);
    return DecodeBlocks<4, Decode3DCXY>(source, target);
}

} // namespace kivo::image
