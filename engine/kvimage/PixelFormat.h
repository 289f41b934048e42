#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <string>

namespace kivo::image {

// What the bits of a channel mean. The numbers are part of the packed format.
enum class ChannelKind : uint8_t {
    None,
    X, // bits without meaning
    R,
    G,
    B,
    A,
    D, // depth
    S, // stencil
    Sat,
    I,
    H,
    C,
    M,
    Y,
    K,
    P, // palette index
    L, // luminance
    ChromB,
    ChromR,
    E, // shared exponent
};

// Block-compressed layouts. The numbers are part of the packed format.
enum class CompressionType : uint8_t {
    None,
    DXT1,
    DXT1_A1,
    DXT2,
    DXT3,
    DXT4,
    DXT5,
    PVRTC_2bpp_RGB,
    PVRTC_2bpp_RGBA,
    PVRTC_4bpp_RGB,
    PVRTC_4bpp_RGBA,
    PVRTC2_2bpp,
    PVRTC2_4bpp,
    ETC1,
    ETC2_RGB8,
    ETC2_RGBA8,
    ETC2_RGB8A1,
    EAC_R11,
    EAC_SIGNED_R11,
    EAC_RG11,
    EAC_SIGNED_RG11,
    ATC_RGB,
    ATC_RGBA_EXPLICIT_ALPHA,
    ATC_RGBA_INTERPOLATED_ALPHA,
    ThreeDC_X,
    ThreeDC_XY,
    ASTC_RGBA_4x4,
    ASTC_RGBA_5x4,
    ASTC_RGBA_5x5,
    ASTC_RGBA_6x5,
    ASTC_RGBA_6x6,
    ASTC_RGBA_8x5,
    ASTC_RGBA_8x6,
    ASTC_RGBA_10x5,
    ASTC_RGBA_10x6,
    ASTC_RGBA_8x8,
    ASTC_RGBA_10x8,
    ASTC_RGBA_10x10,
    ASTC_RGBA_12x10,
    ASTC_RGBA_12x12,
    // These types have 3D blocks. All types before have 2D blocks.
    ASTC_RGBA_3x3x3,
    ASTC_RGBA_4x3x3,
    ASTC_RGBA_4x4x3,
    ASTC_RGBA_4x4x4,
    ASTC_RGBA_5x4x4,
    ASTC_RGBA_5x5x4,
    ASTC_RGBA_5x5x5,
    ASTC_RGBA_6x5x5,
    ASTC_RGBA_6x6x5,
    ASTC_RGBA_6x6x6,
    Last = 50, // accepted as valid, but has no layout
};

struct ChannelDesc {
    ChannelKind kind = ChannelKind::None;
    uint8_t bits = 0;
    bool isSigned = false;
    bool isFloat = false;

    bool operator==(const ChannelDesc &) const = default;
};

// The parts of a PixelFormat. Channel 0 is in the most significant bits of a pixel.
struct PixelFormatDesc {
    bool compressed = false;
    bool srgb = false;
    bool integer = false;
    CompressionType compressionType = CompressionType::None; // for compressed formats, which have no channels
    std::array<ChannelDesc, 4> channels;

    bool operator==(const PixelFormatDesc &) const = default;
};

// Describes a pixel layout: up to four channels, or a block compression. Used in the whole engine, and copied by value.
// The default value is an empty format. See PixelFormats.h for the common formats.
//
//   bit 0       block-compressed
//   bit 1       colors are sRGB-encoded
//   bit 2       channels are integers, not fractions of 1
//   bits 8-15   compression type, or
//   bits 8-63   four channels of 14 bits: kind (6), bit count (6), signed (1), float (1)
//
// Names list the channels from the most significant bits of a pixel down. Pixels are little-endian in memory: A8R8G8B8
// is stored as B, G, R, A.
//
// Sizes are in pixels and bytes. `alignShift` is the base-2 logarithm of the row alignment: 2 pads rows to 4 bytes. A
// size is 0 if the format does not have one, or if it does not fit 32 bits.
class PixelFormat {
public:
    constexpr PixelFormat() = default;
    explicit constexpr PixelFormat(uint64_t packed) : packed_(packed) {}
    explicit constexpr PixelFormat(CompressionType type) : packed_(kCompressed | uint64_t(type) << kFirstField) {}
    static PixelFormat Encode(const PixelFormatDesc &desc);

    constexpr uint64_t Packed() const { return packed_; }
    explicit constexpr operator bool() const { return packed_ != 0; }
    constexpr auto operator<=>(const PixelFormat &) const = default;

    // Returns false if the format has no layout.
    bool Decode(PixelFormatDesc &out) const;
    // Returns false if the format is compressed or does not have this channel.
    bool DecodeChannel(uint32_t index, ChannelDesc &out) const;
    // Returns a name such as "A8R8G8B8" or "s_DXT1", or "INVALID_PIXEL_FORMAT".
    std::string ToString() const;

    constexpr bool IsCompressed() const { return packed_ & kCompressed; }
    constexpr bool IsSRGB() const { return packed_ & kSRGB; }
    constexpr bool IsInteger() const { return packed_ & kInteger; }
    constexpr PixelFormat SetSRGB(bool on) const { return WithFlag(kSRGB, on); }
    constexpr PixelFormat SetInteger(bool on) const { return WithFlag(kInteger, on); }

    constexpr CompressionType GetCompressionType() const {
        uint64_t type = IsCompressed() ? packed_ >> kFirstField & 0xFF : 0;
        return type <= uint64_t(CompressionType::Last) ? CompressionType(type) : CompressionType::None;
    }
    // Whether it is compressed in 3D blocks, which cannot be split into slices.
    constexpr bool HasVolumeBlocks() const {
        CompressionType type = GetCompressionType();
        return type >= CompressionType::ASTC_RGBA_3x3x3 && type <= CompressionType::ASTC_RGBA_6x6x6;
    }

    uint32_t GetChannelCount() const;
    bool HasAlpha() const;
    bool HasAlphaOrX() const;
    bool IsDepth() const;
    bool HasStencil() const;
    bool IsPalettized() const;

    // Returns 0 x 0 for uncompressed formats and 3D blocks.
    void GetBlockSize(uint32_t &width, uint32_t &height) const;
    // The same with a depth of 1. For 3D blocks, returns their real size.
    void GetBlockSize3D(uint32_t &width, uint32_t &height, uint32_t &depth) const;
    // The same functions for ASTC only. Return 0 x 0 for all other formats.
    void GetASTCBlockSize(uint32_t &width, uint32_t &height) const;
    void GetASTCBlockSize3D(uint32_t &width, uint32_t &height, uint32_t &depth) const;
    uint32_t GetBytesPerBlock() const { return GetBytesPerBlock(GetCompressionType()); }
    static uint32_t GetBytesPerBlock(CompressionType type);
    // The smallest image that the compression can store.
    static void GetMinimumSize(CompressionType type, uint32_t &width, uint32_t &height);
    static void GetMinimumSize(CompressionType type, uint32_t &width, uint32_t &height, uint32_t &depth);
    // Returns a block with a single color, or null if the type has none.
    static const uint8_t *GetDummyBlock(CompressionType type, uint32_t &bytesPerBlock);

    // Returns the number of bits in `pixelCount` pixels. `pixelCount` is 1, unless a pixel has a fractional number of
    // bits.
    uint32_t GetBitsPerPixel(uint32_t &pixelCount) const;
    // Returns the smallest number of whole bytes that contains `pixelCount` whole pixels.
    uint32_t GetBytesPerPixel(uint32_t &pixelCount) const;
    // Whether pixels of both formats have the same size.
    bool HasSamePixelSize(PixelFormat other) const;

    // Bytes from one row to the next. 0 for a compressed format.
    uint32_t GetPitch(uint32_t width, uint32_t alignShift) const;
    uint32_t GetDataSize(uint32_t width, uint32_t height, uint32_t alignShift) const;
    uint32_t GetVolumeDataSize(uint32_t width, uint32_t height, uint32_t depth, uint32_t alignShift) const;

private:
    static constexpr uint64_t kCompressed = 1;
    static constexpr uint64_t kSRGB = 2;
    static constexpr uint64_t kInteger = 4;
    static constexpr uint32_t kFirstField = 8;
    static constexpr uint32_t kChannelBits = 14;

    constexpr PixelFormat WithFlag(uint64_t flag, bool on) const {
        return PixelFormat(on ? packed_ | flag : packed_ & ~flag);
    }
    bool HasChannel(ChannelKind kind) const;

    uint64_t packed_ = 0;
};

} // namespace kivo::image
