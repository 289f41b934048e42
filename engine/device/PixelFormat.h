#pragma once

#include <array>
#include <cstdint>

namespace kivo::device {

enum class Channel : uint8_t { Ignored, Red, Green, Blue, Alpha, Luminance, Depth = 7, Stencil = 8 };
enum class Storage : uint8_t { Bytes /* or a packed 32-bit word */, Words, HalfFloats = 3, Floats = 4 };

struct ChannelBits {
    Channel kind = Channel::Ignored;
    uint8_t bits = 0;
};

// clang-format off
// In the order of their ids, which scripts and back ends use.
#define KIVO_DEVICE_FORMATS(X)                                                                                         \
    X(UNKNOWN) X(R8G8B8) X(A8R8G8B8) X(R5G6B5) X(A1R5G5B5) X(A8) X(L8) X(X8R8G8B8) X(X1R5G5B5) X(A4R4G4B4)             \
    X(X4R4G4B4) X(A8L8) X(A16B16G16R16) X(R16F) X(G16R16F) X(R32F) X(G32R32F) X(A16B16G16R16F) X(A32B32G32R32F)        \
    X(D32) X(D15S1) X(D24S8) X(D24X8) X(D24X4S4) X(D16) X(A1) X(A4) X(DXT1) X(DXT3) X(DXT5) X(PVRTC_RGB2)              \
    X(PVRTC_RGBA2) X(PVRTC_RGB4) X(PVRTC_RGBA4) X(ETC1_RGB8)

// clang-format on

// A format of the device's own surfaces: back buffers, depth buffers, and display modes. Textures and images use
// image::PixelFormat instead. There is one constant object for each format, so compare their addresses.
//
// Sizes are in pixels and bytes. An `alignment` of 1 pads rows to 2 bytes, 2 pads them to 4 bytes. Other values do not
// pad.
class PixelFormat {
public:
#define KIVO_ID(name) Id##name,
    enum Id : uint32_t { KIVO_DEVICE_FORMATS(KIVO_ID) kCount };
#undef KIVO_ID

    // Getters such as PixelFormat::D24S8().
#define KIVO_GETTER(name)                                                                                              \
    static const PixelFormat *name() { return Get(Id##name); }
    KIVO_DEVICE_FORMATS(KIVO_GETTER)
#undef KIVO_GETTER

    static const PixelFormat *Get(Id id);
    // For ids from outside the engine. Returns UNKNOWN for invalid ids, and for L8, X4R4G4B4, and A32B32G32R32F, which
    // have never been available by id.
    static const PixelFormat *FromId(uint32_t id);

    uint32_t GetPitch(uint32_t width, uint32_t alignment) const; // for compressed formats, a row of blocks
    uint32_t GetDataSize(uint32_t width, uint32_t height, uint32_t alignment) const;

    Id id;
    const char *name;
    std::array<ChannelBits, 4> channels; // in the order of the name
    uint8_t channelCount;
    Storage storage;
    bool compressed;
    bool byteAlignedChannels; // each channel is a multiple of 8 bits
    bool wholeBytes;          // each pixel is a multiple of 8 bits
    uint32_t bitsPerPixel;    // 0 if compressed
    uint32_t bytesPerPixel;   // 0 unless wholeBytes
};

} // namespace kivo::device
