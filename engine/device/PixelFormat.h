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

// A format of the device's own surfaces: back buffers, depth buffers and display modes. Textures and images have
// image::PixelFormat. One constant object a format: compare their addresses.
//
// Sizes are in pixels and bytes. `alignment` 1 pads rows to 2 bytes, 2 to 4; any other value does not.
class PixelFormat {
public:
    enum Id : uint32_t {
        IdUNKNOWN,
        IdR8G8B8,
        IdA8R8G8B8,
        IdR5G6B5,
        IdA1R5G5B5,
        IdA8,
        IdL8,
        IdX8R8G8B8,
        IdX1R5G5B5,
        IdA4R4G4B4,
        IdX4R4G4B4,
        IdA8L8,
        IdA16B16G16R16,
        IdR16F,
        IdG16R16F,
        IdR32F,
        IdG32R32F,
        IdA16B16G16R16F,
        IdA32B32G32R32F,
        IdD32,
        IdD15S1,
        IdD24S8,
        IdD24X8,
        IdD24X4S4,
        IdD16,
        IdA1,
        IdA4,
        IdDXT1,
        IdDXT3,
        IdDXT5,
        IdPVRTC_RGB2,
        IdPVRTC_RGBA2,
        IdPVRTC_RGB4,
        IdPVRTC_RGBA4,
        IdETC1_RGB8,
        kCount
    };

    static const PixelFormat *Get(Id id);
    // For numbers from outside: UNKNOWN for what is no format, and for L8, X4R4G4B4 and A32B32G32R32F, which have never
    // been reachable by number.
    static const PixelFormat *FromId(uint32_t id);

    static const PixelFormat *UNKNOWN() { return Get(IdUNKNOWN); }
    static const PixelFormat *R8G8B8() { return Get(IdR8G8B8); }
    static const PixelFormat *A8R8G8B8() { return Get(IdA8R8G8B8); }
    static const PixelFormat *R5G6B5() { return Get(IdR5G6B5); }
    static const PixelFormat *X8R8G8B8() { return Get(IdX8R8G8B8); }
    static const PixelFormat *X1R5G5B5() { return Get(IdX1R5G5B5); }
    static const PixelFormat *D32() { return Get(IdD32); }
    static const PixelFormat *D15S1() { return Get(IdD15S1); }
    static const PixelFormat *D24S8() { return Get(IdD24S8); }
    static const PixelFormat *D24X8() { return Get(IdD24X8); }
    static const PixelFormat *D24X4S4() { return Get(IdD24X4S4); }
    static const PixelFormat *D16() { return Get(IdD16); }

    uint32_t GetPitch(uint32_t width, uint32_t alignment) const; // a row of blocks for compressed formats
    uint32_t GetDataSize(uint32_t width, uint32_t height, uint32_t alignment) const;

    Id id;
    const char *name;
    std::array<ChannelBits, 4> channels; // in the order of the name
    uint8_t channelCount;
    Storage storage;
    bool compressed;
    bool byteAlignedChannels; // each channel has whole bytes
    bool wholeBytes;          // a pixel has
    uint32_t bitsPerPixel;    // 0 when compressed
    uint32_t bytesPerPixel;   // 0 unless wholeBytes
};

} // namespace kivo::device
