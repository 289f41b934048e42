#include "engine/device/PixelFormat.h"

#include <algorithm>

namespace kivo::device {
namespace {

using Id = PixelFormat::Id;
using Channels = std::array<ChannelBits, 4>;

constexpr ChannelBits X(uint8_t bits) { return {Channel::Ignored, bits}; }
constexpr ChannelBits R(uint8_t bits) { return {Channel::Red, bits}; }
constexpr ChannelBits G(uint8_t bits) { return {Channel::Green, bits}; }
constexpr ChannelBits B(uint8_t bits) { return {Channel::Blue, bits}; }
constexpr ChannelBits A(uint8_t bits) { return {Channel::Alpha, bits}; }
constexpr ChannelBits L(uint8_t bits) { return {Channel::Luminance, bits}; }
constexpr ChannelBits D(uint8_t bits) { return {Channel::Depth, bits}; }
constexpr ChannelBits S(uint8_t bits) { return {Channel::Stencil, bits}; }

constexpr PixelFormat Plain(Id id, const char *name, Storage storage, Channels channels) {
    PixelFormat format{id, name, channels, 0, storage, false, true, true, 0, 0};
    for (const ChannelBits &channel : channels) {
        if (!channel.bits) break;
        ++format.channelCount;
        format.bitsPerPixel += channel.bits;
        format.byteAlignedChannels &= channel.bits % 8 == 0;
    }
    format.wholeBytes = format.bitsPerPixel % 8 == 0;
    if (format.wholeBytes)
        format.bytesPerPixel = format.bitsPerPixel / 8;
    else
        format.storage = Storage::Bytes;
    return format;
}

constexpr PixelFormat Compressed(Id id, const char *name, uint8_t channelCount = 0, Channels channels = {}) {
    return {id, name, channels, channelCount, Storage::Bytes, true, false, false, 0, 0};
}

constexpr Channels kNoAlpha = {X(0), X(0), X(0)};
constexpr Channels kAlpha = {X(0), X(0), X(0), A(0)};

#define PLAIN(name, storage, ...) Plain(Id::Id##name, #name, Storage::storage, {__VA_ARGS__})
#define COMPRESSED(name, ...) Compressed(Id::Id##name, #name __VA_OPT__(, ) __VA_ARGS__)
constexpr PixelFormat kFormats[] = {
    PLAIN(UNKNOWN, Bytes),
    PLAIN(R8G8B8, Bytes, R(8), G(8), B(8)),
    PLAIN(A8R8G8B8, Bytes, A(8), R(8), G(8), B(8)),
    PLAIN(R5G6B5, Words, R(5), G(6), B(5)),
    PLAIN(A1R5G5B5, Words, A(1), R(5), G(5), B(5)),
    PLAIN(A8, Bytes, A(8)),
    PLAIN(L8, Bytes, L(8)),
    PLAIN(X8R8G8B8, Bytes, X(8), R(8), G(8), B(8)),
    PLAIN(X1R5G5B5, Words, X(1), R(5), G(5), B(5)),
    PLAIN(A4R4G4B4, Words, A(4), R(4), G(4), B(4)),
    PLAIN(X4R4G4B4, Words, X(4), R(4), G(4), B(4)),
    PLAIN(A8L8, Bytes, A(8), L(8)),
    PLAIN(A16B16G16R16, Words, A(16), B(16), G(16), R(16)),
    PLAIN(R16F, HalfFloats, R(16)),
    PLAIN(G16R16F, HalfFloats, R(16), G(16)),
    PLAIN(R32F, Floats, R(32)),
    PLAIN(G32R32F, Floats, R(32), G(32)),
    PLAIN(A16B16G16R16F, HalfFloats, A(16), B(16), G(16), R(16)),
    PLAIN(A32B32G32R32F, Floats, A(32), B(32), G(32), R(32)),
    PLAIN(D32, Floats, D(32)),
    PLAIN(D15S1, Bytes, D(15), S(1)),
    PLAIN(D24S8, Bytes, D(24), S(8)),
    PLAIN(D24X8, Bytes, D(24), X(8)),
    PLAIN(D24X4S4, Bytes, D(24), X(4), S(4)),
    PLAIN(D16, Words, D(16)),
    PLAIN(A1, Bytes, A(1)),
    PLAIN(A4, Bytes, A(4)),
    COMPRESSED(DXT1),
    COMPRESSED(DXT3),
    COMPRESSED(DXT5),
    COMPRESSED(PVRTC_RGB2, 3, kNoAlpha),
    COMPRESSED(PVRTC_RGBA2, 4, kAlpha),
    COMPRESSED(PVRTC_RGB4, 3, kNoAlpha),
    COMPRESSED(PVRTC_RGBA4, 4, kAlpha),
    COMPRESSED(ETC1_RGB8, 3, kNoAlpha),
};
#undef PLAIN
#undef COMPRESSED
static_assert(std::size(kFormats) == PixelFormat::kCount);
static_assert(std::ranges::all_of(kFormats, [](const PixelFormat &format) { return &format == kFormats + format.id; }));

struct Blocks {
    uint32_t width; // in pixels
    uint32_t height;
    uint32_t bytes;
    bool roundUp;     // whether to round up to whole blocks
    uint32_t minimum; // minimum number of blocks per row and column
};

Blocks BlocksOf(Id id) {
    switch (id) {
    case Id::IdPVRTC_RGB2:
    case Id::IdPVRTC_RGBA2:
        return {8, 4, 8, false, 2};
    case Id::IdPVRTC_RGB4:
    case Id::IdPVRTC_RGBA4:
        return {4, 4, 8, false, 2};
    case Id::IdDXT3:
    case Id::IdDXT5:
        return {4, 4, 16, true, 0};
    default:
        return {4, 4, 8, true, 0};
    }
}

uint32_t CountBlocks(uint32_t pixels, uint32_t blockSize, const Blocks &blocks) {
    return std::max((pixels + (blocks.roundUp ? blockSize - 1 : 0)) / blockSize, blocks.minimum);
}

} // namespace

const PixelFormat *PixelFormat::Get(Id id) { return &kFormats[id]; }

const PixelFormat *PixelFormat::FromId(uint32_t id) {
    const bool reachable = id < kCount && id != IdL8 && id != IdX4R4G4B4 && id != IdA32B32G32R32F;
    return Get(reachable ? Id(id) : IdUNKNOWN);
}

uint32_t PixelFormat::GetPitch(uint32_t width, uint32_t alignment) const {
    if (compressed) {
        const Blocks blocks = BlocksOf(id);
        return CountBlocks(width, blocks.width, blocks) * blocks.bytes;
    }
    const uint32_t step = alignment == 1 || alignment == 2 ? 1 << alignment : 1;
    return ((width * bitsPerPixel + 7) / 8 + step - 1) & ~(step - 1);
}

uint32_t PixelFormat::GetDataSize(uint32_t width, uint32_t height, uint32_t alignment) const {
    if (!compressed) return GetPitch(width, alignment) * height;
    const Blocks blocks = BlocksOf(id);
    return GetPitch(width, alignment) * CountBlocks(height, blocks.height, blocks);
}

} // namespace kivo::device
