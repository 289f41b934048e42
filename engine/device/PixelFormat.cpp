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

constexpr PixelFormat kFormats[] = {
    Plain(Id::IdUNKNOWN, "UNKNOWN", Storage::Bytes, {}),
    Plain(Id::IdR8G8B8, "R8G8B8", Storage::Bytes, {R(8), G(8), B(8)}),
    Plain(Id::IdA8R8G8B8, "A8R8G8B8", Storage::Bytes, {A(8), R(8), G(8), B(8)}),
    Plain(Id::IdR5G6B5, "R5G6B5", Storage::Words, {R(5), G(6), B(5)}),
    Plain(Id::IdA1R5G5B5, "A1R5G5B5", Storage::Words, {A(1), R(5), G(5), B(5)}),
    Plain(Id::IdA8, "A8", Storage::Bytes, {A(8)}),
    Plain(Id::IdL8, "L8", Storage::Bytes, {L(8)}),
    Plain(Id::IdX8R8G8B8, "X8R8G8B8", Storage::Bytes, {X(8), R(8), G(8), B(8)}),
    Plain(Id::IdX1R5G5B5, "X1R5G5B5", Storage::Words, {X(1), R(5), G(5), B(5)}),
    Plain(Id::IdA4R4G4B4, "A4R4G4B4", Storage::Words, {A(4), R(4), G(4), B(4)}),
    Plain(Id::IdX4R4G4B4, "X4R4G4B4", Storage::Words, {X(4), R(4), G(4), B(4)}),
    Plain(Id::IdA8L8, "A8L8", Storage::Bytes, {A(8), L(8)}),
    Plain(Id::IdA16B16G16R16, "A16B16G16R16", Storage::Words, {A(16), B(16), G(16), R(16)}),
    Plain(Id::IdR16F, "R16F", Storage::HalfFloats, {R(16)}),
    Plain(Id::IdG16R16F, "G16R16F", Storage::HalfFloats, {R(16), G(16)}),
    Plain(Id::IdR32F, "R32F", Storage::Floats, {R(32)}),
    Plain(Id::IdG32R32F, "G32R32F", Storage::Floats, {R(32), G(32)}),
    Plain(Id::IdA16B16G16R16F, "A16B16G16R16F", Storage::HalfFloats, {A(16), B(16), G(16), R(16)}),
    Plain(Id::IdA32B32G32R32F, "A32B32G32R32F", Storage::Floats, {A(32), B(32), G(32), R(32)}),
    Plain(Id::IdD32, "D32", Storage::Floats, {D(32)}),
    Plain(Id::IdD15S1, "D15S1", Storage::Bytes, {D(15), S(1)}),
    Plain(Id::IdD24S8, "D24S8", Storage::Bytes, {D(24), S(8)}),
    Plain(Id::IdD24X8, "D24X8", Storage::Bytes, {D(24), X(8)}),
    Plain(Id::IdD24X4S4, "D24X4S4", Storage::Bytes, {D(24), X(4), S(4)}),
    Plain(Id::IdD16, "D16", Storage::Words, {D(16)}),
    Plain(Id::IdA1, "A1", Storage::Bytes, {A(1)}),
    Plain(Id::IdA4, "A4", Storage::Bytes, {A(4)}),
    Compressed(Id::IdDXT1, "DXT1"),
    Compressed(Id::IdDXT3, "DXT3"),
    Compressed(Id::IdDXT5, "DXT5"),
    Compressed(Id::IdPVRTC_RGB2, "PVRTC_RGB2", 3, kNoAlpha),
    Compressed(Id::IdPVRTC_RGBA2, "PVRTC_RGBA2", 4, kAlpha),
    Compressed(Id::IdPVRTC_RGB4, "PVRTC_RGB4", 3, kNoAlpha),
    Compressed(Id::IdPVRTC_RGBA4, "PVRTC_RGBA4", 4, kAlpha),
    Compressed(Id::IdETC1_RGB8, "ETC1_RGB8", 3, kNoAlpha),
};
static_assert(std::size(kFormats) == PixelFormat::kCount);
static_assert(std::ranges::all_of(kFormats, [](const PixelFormat &format) { return &format == kFormats + format.id; }));

struct Blocks {
    uint32_t width; // pixels
    uint32_t height;
    uint32_t bytes;
    bool roundUp;     // a part of a block takes a whole one
    uint32_t minimum; // blocks in a row and in a column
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
