/*
 * Packs pixel layouts into 64 bits, unpacks them, and derives names, block sizes and memory sizes
 * from them. Channels are read field by field up to the first empty one, while compressed formats
 * look up their type in a table of block layouts. The size functions build on each other, from
 * bits per pixel to bytes, pitch, slice and volume. A size of 0 means that there is none or that
 * it exceeds 32 bits, and it stays 0 through the later steps.
 */
#include "engine/kvimage/PixelFormat.h"

#include "engine/common/RoundUp.h"

#include <algorithm>
#include <iterator>
#include <limits>

namespace kivo::image {

using common::DivideUp;

namespace {

// Indexed by ChannelKind, so the order must match the enum. DecodeChannel rejects kinds beyond the
// end, which keeps the lookup in ToString in range.
constexpr const char *kChannelNames[] = {"",  "X", "R", "G", "B", "A", "D", "S",      "Sat",    "I",
                                         "H", "C", "M", "Y", "K", "P", "L", "ChromB", "ChromR", "E"};

struct BlockLayout {
    const char *name;
    uint8_t width, height, depth;
    uint8_t bytes;
};

// Indexed by CompressionType, so the entries must keep the order of the enum; the assertion below
// only compares the count. Entry 0 serves uncompressed formats and numbers past the end.
constexpr BlockLayout kBlockLayouts[] = {
    {"", 0, 0, 1, 0},
    {"DXT1", 4, 4, 1, 8},
    {"DXT1_A1", 4, 4, 1, 8},
    {"DXT2", 4, 4, 1, 16},
    {"DXT3", 4, 4, 1, 16},
    {"DXT4", 4, 4, 1, 16},
    {"DXT5", 4, 4, 1, 16},
    {"PVRTC_2bpp_RGB", 8, 4, 1, 8},
    {"PVRTC_2bpp_RGBA", 8, 4, 1, 8},
    {"PVRTC_4bpp_RGB", 4, 4, 1, 8},
    {"PVRTC_4bpp_RGBA", 4, 4, 1, 8},
    {"PVRTC2_2bpp", 8, 4, 1, 8},
    {"PVRTC2_4bpp", 4, 4, 1, 8},
    {"ETC1", 4, 4, 1, 8},
    {"ETC2_RGB8", 4, 4, 1, 8},
    {"ETC2_RGBA8", 4, 4, 1, 16},
    {"ETC2_RGB8A1", 4, 4, 1, 8},
    {"EAC_R11", 4, 4, 1, 8},
    {"EAC_SIGNED_R11", 4, 4, 1, 8},
    {"EAC_RG11", 4, 4, 1, 16},
    {"EAC_SIGNED_RG11", 4, 4, 1, 16},
    {"ATC_RGB", 4, 4, 1, 8},
    {"ATC_RGBA_EXPLICIT_ALPHA", 4, 4, 1, 16},
    {"ATC_RGBA_INTERPOLATED_ALPHA", 4, 4, 1, 16},
    {"3DC_X", 4, 4, 1, 8},
    {"3DC_XY", 4, 4, 1, 16},
    {"ASTC_RGBA_4x4", 4, 4, 1, 16},
    {"ASTC_RGBA_5x4", 5, 4, 1, 16},
    {"ASTC_RGBA_5x5", 5, 5, 1, 16},
    {"ASTC_RGBA_6x5", 6, 5, 1, 16},
    {"ASTC_RGBA_6x6", 6, 6, 1, 16},
    {"ASTC_RGBA_8x5", 8, 5, 1, 16},
    {"ASTC_RGBA_8x6", 8, 6, 1, 16},
    {"ASTC_RGBA_10x5", 10, 5, 1, 16},
    {"ASTC_RGBA_10x6", 10, 6, 1, 16},
    {"ASTC_RGBA_8x8", 8, 8, 1, 16},
    {"ASTC_RGBA_10x8", 10, 8, 1, 16},
    {"ASTC_RGBA_10x10", 10, 10, 1, 16},
    {"ASTC_RGBA_12x10", 12, 10, 1, 16},
    {"ASTC_RGBA_12x12", 12, 12, 1, 16},
    {"ASTC_RGBA_3x3x3", 3, 3, 3, 16},
    {"ASTC_RGBA_4x3x3", 4, 3, 3, 16},
    {"ASTC_RGBA_4x4x3", 4, 4, 3, 16},
    {"ASTC_RGBA_4x4x4", 4, 4, 4, 16},
    {"ASTC_RGBA_5x4x4", 5, 4, 4, 16},
    {"ASTC_RGBA_5x5x4", 5, 5, 4, 16},
    {"ASTC_RGBA_5x5x5", 5, 5, 5, 16},
    {"ASTC_RGBA_6x5x5", 6, 5, 5, 16},
    {"ASTC_RGBA_6x6x5", 6, 6, 5, 16},
    {"ASTC_RGBA_6x6x6", 6, 6, 6, 16},
};
static_assert(std::size(kBlockLayouts) == size_t(CompressionType::Last));

const BlockLayout &LayoutOf(CompressionType type) {
    return kBlockLayouts[size_t(type) < std::size(kBlockLayouts) ? size_t(type) : 0];
}

// Returns 0 if the result does not fit 32 bits. Three factors of 32 bits can even exceed 64 bits.
uint32_t Product(uint64_t a, uint64_t b, uint64_t c) {
    constexpr uint64_t kLimit = std::numeric_limits<uint32_t>::max();
    // Zeros are handled first, because a and a * b are divisors. The divisions test a product
    // before it is computed: for 65536 x 65536, kLimit / a is 65535, less than b, so the result is
    // 0.
    if (!a || !b || !c || a > kLimit || b > kLimit / a || c > kLimit / (a * b)) return 0;
    return uint32_t(a * b * c);
}

} // namespace

// Channels after the first one with 0 bits are dropped. A bit count must be below 64, or it would
// reach the sign flag. An 8-bit alpha channel becomes 5 + (8 << 6) = 517, shifted to bit 8 if it
// comes first.
PixelFormat PixelFormat::Encode(const PixelFormatDesc &desc) {
    PixelFormat format;
    if (desc.compressed) {
        format = PixelFormat(desc.compressionType);
    } else {
        uint32_t shift = kFirstField;
        for (const ChannelDesc &channel : desc.channels) {
            if (!channel.bits) break;
            uint64_t field = uint64_t(channel.kind) | uint64_t(channel.bits) << 6 | uint64_t(channel.isSigned) << 12 |
                             uint64_t(channel.isFloat) << 13;
            format.packed_ |= field << shift;
            shift += kChannelBits;
        }
    }
    return format.SetSRGB(desc.srgb).SetInteger(desc.integer);
}

bool PixelFormat::Decode(PixelFormatDesc &out) const {
    // Resets the channels too, so those that the loop does not reach keep 0 bits. There are no
    // gaps between channels, which is why the first one alone decides the result.
    out = {.compressed = IsCompressed(),
           .srgb = IsSRGB(),
           .integer = IsInteger(),
           .compressionType = GetCompressionType()};
    if (out.compressed) return out.compressionType != CompressionType::None;
    for (uint32_t i = 0; i < out.channels.size() && DecodeChannel(i, out.channels[i]);) ++i;
    return out.channels[0].bits;
}

bool PixelFormat::DecodeChannel(uint32_t index, ChannelDesc &out) const {
    // Index 4 would shift by 8 + 4 * 14 = 64 bits, which is undefined for a 64-bit value. Loops
    // that count up until this returns false also rely on the check to stop.
    if (IsCompressed() || index > 3) return false;
    uint64_t field = packed_ >> (kFirstField + kChannelBits * index);
    uint32_t kind = field & 0x3F, bits = field >> 6 & 0x3F;
    if (!kind || kind >= std::size(kChannelNames) || !bits) return false;
    out = {ChannelKind(kind), uint8_t(bits), bool(field >> 12 & 1), bool(field >> 13 & 1)};
    return true;
}

std::string PixelFormat::ToString() const {
    PixelFormatDesc desc;
    if (!Decode(desc)) return "INVALID_PIXEL_FORMAT";
    std::string text;
    if (desc.srgb) text += "s_";
    if (desc.integer) text += "u_";
    if (desc.compressed) return text + LayoutOf(desc.compressionType).name;
    for (const ChannelDesc &channel : desc.channels) {
        if (!channel.bits) break;
        text += kChannelNames[size_t(channel.kind)];
        text += std::to_string(channel.bits);
        if (channel.isSigned) text += 's';
        if (channel.isFloat) text += 'f';
    }
    return text;
}

uint32_t PixelFormat::GetChannelCount() const {
    uint32_t count = 0;
    for (ChannelDesc channel; DecodeChannel(count, channel);) ++count;
    return count;
}

bool PixelFormat::HasChannel(ChannelKind kind) const {
    ChannelDesc channel;
    for (uint32_t i = 0; DecodeChannel(i, channel); ++i)
        if (channel.kind == kind) return true;
    return false;
}

// False for all compressed formats, even DXT5, because they have no channels.
bool PixelFormat::HasAlpha() const { return HasChannel(ChannelKind::A); }
bool PixelFormat::HasAlphaOrX() const { return HasChannel(ChannelKind::A) || HasChannel(ChannelKind::X); }
bool PixelFormat::IsDepth() const { return HasChannel(ChannelKind::D); }
bool PixelFormat::HasStencil() const { return HasChannel(ChannelKind::S); }
bool PixelFormat::IsPalettized() const { return HasChannel(ChannelKind::P); }

// 3D blocks are looked up as None, so GetDataSize returns 0 for them and GetVolumeDataSize
// computes their size itself.
void PixelFormat::GetBlockSize(uint32_t &width, uint32_t &height) const {
    const BlockLayout &layout = LayoutOf(HasVolumeBlocks() ? CompressionType::None : GetCompressionType());
    width = layout.width;
    height = layout.height;
}

void PixelFormat::GetBlockSize3D(uint32_t &width, uint32_t &height, uint32_t &depth) const {
    const BlockLayout &layout = LayoutOf(GetCompressionType());
    width = layout.width;
    height = layout.height;
    depth = layout.depth;
}

// One comparison is enough, because the types from ASTC_RGBA_4x4 on are ASTC, except Last, which
// has no layout.
void PixelFormat::GetASTCBlockSize(uint32_t &width, uint32_t &height) const {
    (GetCompressionType() >= CompressionType::ASTC_RGBA_4x4 ? *this : PixelFormat()).GetBlockSize(width, height);
}

void PixelFormat::GetASTCBlockSize3D(uint32_t &width, uint32_t &height, uint32_t &depth) const {
    (GetCompressionType() >= CompressionType::ASTC_RGBA_4x4 ? *this : PixelFormat())
        .GetBlockSize3D(width, height, depth);
}

uint32_t PixelFormat::GetBytesPerBlock(CompressionType type) { return LayoutOf(type).bytes; }

void PixelFormat::GetMinimumSize(CompressionType type, uint32_t &width, uint32_t &height) {
    // Two blocks in each direction, because a pixel is interpolated from the four blocks around it.
    bool blends = type >= CompressionType::PVRTC_2bpp_RGB && type <= CompressionType::PVRTC_4bpp_RGBA;
    // The range test needs the four PVRTC types to be adjacent in the enum. The minimum is 16 x 8
    // pixels for 2 bpp and 8 x 8 for 4 bpp.
    width = blends ? 2 * LayoutOf(type).width : 1;
    height = blends ? 2 * LayoutOf(type).height : 1;
}

void PixelFormat::GetMinimumSize(CompressionType type, uint32_t &width, uint32_t &height, uint32_t &depth) {
    GetMinimumSize(type, width, height);
    depth = 1;
}

const uint8_t *PixelFormat::GetDummyBlock(CompressionType type, uint32_t &bytesPerBlock) {
    static constexpr uint8_t kPVRTC2[] = {0xFF, 0xFF, 0xFF, 0xFF, 0xFE, 0xFF, 0xFF, 0xFF};
    static constexpr uint8_t kPVRTC4[] = {0xAA, 0xAA, 0xAA, 0xAA, 0xFE, 0xFF, 0xFF, 0xFF};
    // An alpha block and a color block. Formats without alpha use only the second half.
    static constexpr uint8_t kETC[] = {0xFF, 0, 0, 0, 0, 0, 0, 0, 0xF8, 0xF8, 0xF8, 0x02, 0, 0, 0, 0};
    static constexpr uint8_t kETCPunchThrough[] = {0xF8, 0xF8, 0xF8, 0, 0, 0, 0, 0};
    static constexpr uint8_t kASTC[] = {0xFC, 0xFD, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF,
                                        0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF};
    // Set before the choice, so the size is valid even if the result is null. The returned pointer
    // refers to static data and must not be freed.
    bytesPerBlock = GetBytesPerBlock(type);
    switch (type) {
    case CompressionType::PVRTC_2bpp_RGB:
    case CompressionType::PVRTC_2bpp_RGBA:
        return kPVRTC2;
    case CompressionType::PVRTC_4bpp_RGB:
    case CompressionType::PVRTC_4bpp_RGBA:
        return kPVRTC4;
    case CompressionType::ETC1:
    case CompressionType::ETC2_RGB8:
        // Skips the alpha half, which leaves the 8 bytes that a block of these types has.
        return kETC + 8;
    case CompressionType::ETC2_RGBA8:
        return kETC;
    case CompressionType::ETC2_RGB8A1:
        return kETCPunchThrough;
    default:
        bool flatASTC = type >= CompressionType::ASTC_RGBA_4x4 && type <= CompressionType::ASTC_RGBA_12x12;
        return flatASTC ? kASTC : nullptr;
    }
}

uint32_t PixelFormat::GetBitsPerPixel(uint32_t &pixelCount) const {
    pixelCount = 0;
    if (IsCompressed()) {
        uint32_t width, height;
        GetBlockSize(width, height);
        uint32_t bits = GetBytesPerBlock() * 8, pixels = width * height;
        if (!pixels) return 0;
        // If the bits do not divide evenly, the whole block is the unit: ASTC 5 x 4 gives 128 bits
        // for 20 pixels. DXT1 has 64 bits for 16 pixels and gives 4 bits for 1.
        pixelCount = bits % pixels ? pixels : 1;
        return bits % pixels ? bits : bits / pixels;
    }
    uint32_t bits = 0;
    ChannelDesc channel;
    for (uint32_t i = 0; DecodeChannel(i, channel); ++i) bits += channel.bits;
    pixelCount = bits ? 1 : 0;
    return bits;
}

uint32_t PixelFormat::GetBytesPerPixel(uint32_t &pixelCount) const {
    uint32_t bits = GetBitsPerPixel(pixelCount);
    // Doubles both numbers until the bits fill whole bytes: 4 bits for 1 pixel become 8 bits for
    // 2.
    for (; bits % 8; bits *= 2) pixelCount *= 2;
    return bits / 8;
}

bool PixelFormat::HasSamePixelSize(PixelFormat other) const {
    uint32_t pixels, otherPixels;
    uint64_t bits = GetBitsPerPixel(pixels), otherBits = other.GetBitsPerPixel(otherPixels);
    // Formats with 3D blocks have no pixel size, and only match themselves.
    if (!bits || !otherBits) return HasVolumeBlocks() && GetCompressionType() == other.GetCompressionType();
    // Compares fractions without rounding. ASTC 6 x 5 has 128 bits for 30 pixels, which a plain
    // division would round to the 4 bits of DXT1; here 128 * 1 differs from 4 * 30.
    return bits * otherPixels == otherBits * pixels;
}

uint32_t PixelFormat::GetPitch(uint32_t width, uint32_t alignShift) const {
    if (IsCompressed()) return 0;
    uint32_t pixels;
    uint64_t bytes = GetBytesPerPixel(pixels);
    if (!bytes) return 0;
    uint64_t padding = (uint64_t(1) << alignShift) - 1;
    uint64_t row = DivideUp(bytes * width, pixels);
    // Rounds up to a multiple of 1 << alignShift: three pixels of 24 bits take 9 bytes, and a
    // shift of 2 makes that (9 + 3) & ~3 = 12. Product only checks the range here.
    return Product((row + padding) & ~padding, 1, 1);
}

uint32_t PixelFormat::GetDataSize(uint32_t width, uint32_t height, uint32_t alignShift) const {
    if (!IsCompressed()) return Product(GetPitch(width, alignShift), height, 1);
    uint32_t blockWidth, blockHeight, minWidth, minHeight;
    GetBlockSize(blockWidth, blockHeight);
    if (!blockWidth) return 0;
    GetMinimumSize(GetCompressionType(), minWidth, minHeight);
    // A 4 x 4 image in PVRTC 4 bpp counts as 8 x 8 and takes 2 * 2 * 8 = 32 bytes. The row
    // alignment has no effect on compressed formats.
    return Product(DivideUp(std::max(width, minWidth), blockWidth), DivideUp(std::max(height, minHeight), blockHeight),
                   GetBytesPerBlock());
}

uint32_t PixelFormat::GetVolumeDataSize(uint32_t width, uint32_t height, uint32_t depth, uint32_t alignShift) const {
    if (!HasVolumeBlocks()) return Product(GetDataSize(width, height, alignShift), depth, 1);
    // A 3D block spans several slices, so the depth is also rounded up to blocks: 4 x 4 x 4 pixels
    // in ASTC 3 x 3 x 3 need 2 * 2 * 2 blocks of 16 bytes, 128 in total.
    const BlockLayout &block = LayoutOf(GetCompressionType());
    uint32_t slice = Product(DivideUp(width, block.width), DivideUp(height, block.height), block.bytes);
    return Product(slice, DivideUp(depth, block.depth), 1);
}

} // namespace kivo::image
