#include "engine/common/ByteReader.h"
#include "engine/kvimage/BlockFrame.h"
#include "engine/kvimage/Converters.h"

#include <array>

namespace kivo::image {

namespace {

// A block is a big-endian 64-bit number. Comments number its bits as the standard does. Pixels are numbered column by
// column. Each has a two-bit index into four colors: the high bit is in bits 16-31, the low bit in bits 0-15.

uint64_t Load(const uint8_t *block) { return common::LoadNumber<uint64_t>(block, common::ByteOrder::Big); }

uint32_t Bits(uint64_t block, uint32_t lowest, uint32_t count) {
    return uint32_t(block >> lowest & ((1u << count) - 1));
}

struct Color {
    int red, green, blue;
};

uint8_t Clamp(int value) { return uint8_t(std::clamp(value, 0, 255)); }

constexpr uint32_t kOpaque = 0xFF000000;

// Red in the lowest byte, which is first in memory.
uint32_t Pack(const Color &color, int offset = 0) {
    return Clamp(color.red + offset) | uint32_t(Clamp(color.green + offset)) << 8 |
           uint32_t(Clamp(color.blue + offset)) << 16 | kOpaque;
}

int Widen4(uint32_t value) { return int(value * 17); }
int Widen5(uint32_t value) { return int(value << 3 | value >> 2); }
int Widen6(uint32_t value) { return int(value << 2 | value >> 4); }
int Widen7(uint32_t value) { return int(value << 1 | value >> 6); }

using Palette = std::array<uint32_t, 4>;
constexpr uint32_t kTransparentIndex = 2; // with punch-through alpha

// Writes 3 or 4 bytes per pixel. `colorOf(x, y)` returns the color of a pixel.
template <size_t pixelSize, class ColorOf>
void WriteBlock(uint8_t *pixels, size_t pitch, ColorOf colorOf) {
    for (uint32_t y = 0; y < 4; ++y, pixels += pitch)
        for (uint32_t x = 0; x < 4; ++x) {
            uint32_t color = colorOf(x, y);
            // If the fourth byte is not needed, the next pixel of the row overwrites it.
            std::memcpy(pixels + x * pixelSize, &color, x < 3 ? 4 : pixelSize);
        }
}

uint32_t IndexOf(uint32_t indices, uint32_t x, uint32_t y) {
    uint32_t pixel = 4 * x + y;
    return (indices >> (pixel + 15) & 2) | (indices >> pixel & 1);
}

// The channels of four colors. The compiler uses SIMD instructions for them.
using Channels [[gnu::vector_size(32)]] = int16_t;

// Returns the four colors for one half of a block: its base color plus the steps of a table.
Palette MakeSteps(const Color &base, uint32_t table, bool hasTransparent) {
    static constexpr int kSteps[8][2] = {{2, 8}, {5, 17}, {9, 29}, {13, 42}, {18, 60}, {24, 80}, {33, 106}, {47, 183}};
    int16_t a = int16_t(hasTransparent ? 0 : kSteps[table][0]), b = int16_t(kSteps[table][1]);
    int16_t red = int16_t(base.red), green = int16_t(base.green), blue = int16_t(base.blue);
    Channels colors = {red, green, blue, 255, red, green, blue, 255, red, green, blue, 255, red, green, blue, 255};
    colors += Channels{a,           a,           a,           0, b,           b,           b,           0,
                       int16_t(-a), int16_t(-a), int16_t(-a), 0, int16_t(-b), int16_t(-b), int16_t(-b), 0};
    colors = colors < 0 ? Channels{} : colors;
    colors = colors > 255 ? Channels{} + int16_t(255) : colors;
    Palette palette;
    using Bytes [[gnu::vector_size(16)]] = uint8_t;
    Bytes bytes = __builtin_convertvector(colors, Bytes);
    std::memcpy(&palette, &bytes, sizeof palette);
    if (hasTransparent) palette[kTransparentIndex] = 0;
    return palette;
}

template <size_t pixelSize>
void DecodeHalves(uint64_t block, const Color &first, const Color &second, bool hasTransparent, uint8_t *pixels,
                  size_t pitch) {
    const Palette halves[2] = {MakeSteps(first, Bits(block, 37, 3), hasTransparent),
                               MakeSteps(second, Bits(block, 34, 3), hasTransparent)};
    uint32_t indices = uint32_t(block);
    if (Bits(block, 32, 1)) // one half is above the other
        WriteBlock<pixelSize>(pixels, pitch,
                              [&](uint32_t x, uint32_t y) { return halves[y / 2][IndexOf(indices, x, y)]; });
    else
        WriteBlock<pixelSize>(pixels, pitch,
                              [&](uint32_t x, uint32_t y) { return halves[x / 2][IndexOf(indices, x, y)]; });
}

constexpr int kDistances[] = {3, 6, 11, 16, 23, 32, 41, 64};

Palette MakeTPalette(uint64_t block) {
    Color a = {Widen4(Bits(block, 59, 2) << 2 | Bits(block, 56, 2)), Widen4(Bits(block, 52, 4)),
               Widen4(Bits(block, 48, 4))};
    Color b = {Widen4(Bits(block, 44, 4)), Widen4(Bits(block, 40, 4)), Widen4(Bits(block, 36, 4))};
    int distance = kDistances[Bits(block, 34, 2) << 1 | Bits(block, 32, 1)];
    return {Pack(a), Pack(b, distance), Pack(b), Pack(b, -distance)};
}

Palette MakeHPalette(uint64_t block) {
    uint32_t a[] = {Bits(block, 59, 4), Bits(block, 56, 3) << 1 | Bits(block, 52, 1),
                    Bits(block, 51, 1) << 3 | Bits(block, 47, 3)};
    uint32_t b[] = {Bits(block, 43, 4), Bits(block, 39, 4), Bits(block, 35, 4)};
    // The order of the two colors contains one more bit.
    uint32_t order = (a[0] << 8 | a[1] << 4 | a[2]) >= (b[0] << 8 | b[1] << 4 | b[2]);
    int distance = kDistances[Bits(block, 34, 1) << 2 | Bits(block, 32, 1) << 1 | order];
    Color first = {Widen4(a[0]), Widen4(a[1]), Widen4(a[2])}, second = {Widen4(b[0]), Widen4(b[1]), Widen4(b[2])};
    return {Pack(first, distance), Pack(first, -distance), Pack(second, distance), Pack(second, -distance)};
}

// The block contains three colors: at its origin, and at the origins of the blocks to the right and below.
template <size_t pixelSize>
void DecodePlanar(uint64_t block, uint8_t *pixels, size_t pitch) {
    Color origin = {Widen6(Bits(block, 57, 6)), Widen7(Bits(block, 56, 1) << 6 | Bits(block, 49, 6)),
                    Widen6(Bits(block, 48, 1) << 5 | Bits(block, 43, 2) << 3 | Bits(block, 39, 3))};
    Color right = {Widen6(Bits(block, 34, 5) << 1 | Bits(block, 32, 1)), Widen7(Bits(block, 25, 7)),
                   Widen6(Bits(block, 19, 6))};
    Color below = {Widen6(Bits(block, 13, 6)), Widen7(Bits(block, 6, 7)), Widen6(Bits(block, 0, 6))};
    auto blend = [](int x, int y, int o, int h, int v) { return (x * (h - o) + y * (v - o) + 4 * o + 2) >> 2; };
    WriteBlock<pixelSize>(pixels, pitch, [&](int x, int y) {
        return Pack({blend(x, y, origin.red, right.red, below.red), blend(x, y, origin.green, right.green, below.green),
                     blend(x, y, origin.blue, right.blue, below.blue)});
    });
}

// ETC1 blocks are ETC2 blocks whose colors never leave the valid range. Normally bit 33 chooses between two separate
// colors, and a color with a difference. With punch-through alpha it says whether the block is opaque.
template <size_t pixelSize, bool punchThrough>
void DecodeColors(const uint8_t *bytes, uint8_t *pixels, size_t pitch) {
    uint64_t block = Load(bytes);
    bool bit33 = Bits(block, 33, 1), hasTransparent = punchThrough && !bit33;
    if (!punchThrough && !bit33) {
        Color first = {Widen4(Bits(block, 60, 4)), Widen4(Bits(block, 52, 4)), Widen4(Bits(block, 44, 4))};
        Color second = {Widen4(Bits(block, 56, 4)), Widen4(Bits(block, 48, 4)), Widen4(Bits(block, 40, 4))};
        return DecodeHalves<pixelSize>(block, first, second, false, pixels, pitch);
    }
    // If a color plus its difference leaves the valid range, the block has another mode.
    auto base = [block](uint32_t lowest) { return Bits(block, lowest + 3, 5); };
    auto sum = [block, base](uint32_t lowest) { return base(lowest) + (Bits(block, lowest, 3) ^ 4) - 4; };
    uint32_t red = sum(56), green = sum(48), blue = sum(40);
    if (red <= 31 && green <= 31 && blue > 31) return DecodePlanar<pixelSize>(block, pixels, pitch);
    if (red <= 31 && green <= 31)
        return DecodeHalves<pixelSize>(block, {Widen5(base(56)), Widen5(base(48)), Widen5(base(40))},
                                       {Widen5(red), Widen5(green), Widen5(blue)}, hasTransparent, pixels, pitch);
    Palette palette = red > 31 ? MakeTPalette(block) : MakeHPalette(block);
    if (hasTransparent) palette[kTransparentIndex] = 0;
    WriteBlock<pixelSize>(pixels, pitch,
                          [&](uint32_t x, uint32_t y) { return palette[IndexOf(uint32_t(block), x, y)]; });
}

// Steps of the single-channel blocks. These contain a base value (8 bits), a factor (4), a row of this table (4), and
// three bits per pixel.
constexpr int8_t kEACSteps[16][8] = {
    {-3, -6, -9, -15, 2, 5, 8, 14}, {-3, -7, -10, -13, 2, 6, 9, 12}, {-2, -5, -8, -13, 1, 4, 7, 12},
    {-2, -4, -6, -13, 1, 3, 5, 12}, {-3, -6, -8, -12, 2, 5, 7, 11},  {-3, -7, -9, -11, 2, 6, 8, 10},
    {-4, -7, -8, -11, 3, 6, 7, 10}, {-3, -5, -8, -11, 2, 4, 7, 10},  {-2, -6, -8, -10, 1, 5, 7, 9},
    {-2, -5, -8, -10, 1, 4, 7, 9},  {-2, -4, -8, -10, 1, 3, 7, 9},   {-2, -5, -7, -10, 1, 4, 6, 9},
    {-3, -4, -7, -10, 2, 3, 6, 9},  {-1, -2, -3, -10, 0, 1, 2, 9},   {-4, -6, -8, -9, 3, 5, 7, 8},
    {-3, -5, -7, -9, 2, 4, 6, 8},
};

// Sets each pixel to `valueOf(step)`.
template <size_t pixelSize, class ValueOf>
void DecodeSteps(uint64_t block, uint8_t *pixels, size_t pitch, ValueOf valueOf) {
    decltype(valueOf(0)) values[8];
    for (uint32_t i = 0; i < 8; ++i) values[i] = valueOf(kEACSteps[Bits(block, 48, 4)][i]);
    for (uint32_t pixel = 0; pixel < 16; ++pixel)
        std::memcpy(pixels + pixel % 4 * pitch + pixel / 4 * pixelSize, &values[block >> (45 - 3 * pixel) & 7],
                    sizeof *values);
}

void DecodeRGBA8(const uint8_t *bytes, uint8_t *pixels, size_t pitch) {
    uint64_t block = Load(bytes);
    int base = int(Bits(block, 56, 8)), factor = int(Bits(block, 52, 4));
    DecodeColors<4, false>(bytes + 8, pixels, pitch);
    DecodeSteps<4>(block, pixels + 3, pitch, [=](int step) { return Clamp(base + step * factor); });
}

// 11 bits, scaled to 16. A factor of 0 means 1/8.
template <size_t pixelSize>
void DecodeUnsigned11(const uint8_t *bytes, uint8_t *pixels, size_t pitch) {
    uint64_t block = Load(bytes);
    int base = int(Bits(block, 56, 8)) * 8 + 4, factor = std::max(int(Bits(block, 52, 4)) * 8, 1);
    DecodeSteps<pixelSize>(block, pixels, pitch, [=](int step) {
        int value = std::clamp(base + step * factor, 0, 2047);
        return uint16_t(value * 32 + value / 64);
    });
}

template <size_t pixelSize>
void DecodeSigned11(const uint8_t *bytes, uint8_t *pixels, size_t pitch) {
    uint64_t block = Load(bytes);
    int base = std::max<int>(int8_t(Bits(block, 56, 8)), -127) * 8, factor = std::max(int(Bits(block, 52, 4)) * 8, 1);
    DecodeSteps<pixelSize>(block, pixels, pitch, [=](int step) {
        int value = std::clamp(base + step * factor, -1023, 1023);
        return int16_t(value * 32 + value / 32);
    });
}

// Red and green, with one block for each.
template <void decode(const uint8_t *, uint8_t *, size_t)>
void DecodePair(const uint8_t *bytes, uint8_t *pixels, size_t pitch) {
    decode(bytes, pixels, pitch);
    decode(bytes + 8, pixels + 2, pitch);
}

} // namespace

std::shared_ptr<SurfaceData> ConvertETC(const SurfaceData &source, PixelFormat target) {
    switch (source.GetPixelFormat().GetCompressionType()) {
    case CompressionType::ETC2_RGBA8:
        return DecodeBlocks<4, DecodeRGBA8>(source, target);
    case CompressionType::ETC2_RGB8A1:
        return DecodeBlocks<4, DecodeColors<4, true>>(source, target);
    case CompressionType::EAC_R11:
        return DecodeBlocks<2, DecodeUnsigned11<2>>(source, target);
    case CompressionType::EAC_SIGNED_R11:
        return DecodeBlocks<2, DecodeSigned11<2>>(source, target);
    case CompressionType::EAC_RG11:
        return DecodeBlocks<4, DecodePair<DecodeUnsigned11<4>>>(source, target);
    case CompressionType::EAC_SIGNED_RG11:
        return DecodeBlocks<4, DecodePair<DecodeSigned11<4>>>(source, target);
    default:
        return DecodeBlocks<3, DecodeColors<3, false>>(source, target);
    }
}

} // namespace kivo::image
