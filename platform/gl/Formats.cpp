#include "platform/gl/Formats.h"

#include "platform/FourCC.h"

#include <GL/gl.h>

#include <algorithm>

namespace platform::gl {
namespace {

using enum Format::Kind;

constexpr uint32_t kEtc1 = 0x8D64; // defined only in OpenGL ES

// OpenGL copies depths only between images of the same internal format, and a depth texture always has the format INTZ.
// So the simpler depth formats are stored like that one.
constexpr Format DepthFormat(uint32_t code, Format::Kind kind) {
    return {code, kind, 4, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8};
}

constexpr Format Blocks(uint32_t code, uint32_t bytes, uint32_t internal, uint32_t width = 4, uint32_t height = 4) {
    return {code, Compressed, bytes, internal, 0, 0, width, height};
}
constexpr Format Astc(uint32_t internal, uint32_t width, uint32_t height) {
    return Blocks(internal, 16, internal, width, height);
}

// FindFormat(channels, type) returns the first match, so list formats with alpha before those without.
constexpr Format kFormats[] = {
    {20, Drawable, 3, GL_RGB8, GL_BGR, GL_UNSIGNED_BYTE},                       // R8G8B8
    {21, Drawable, 4, GL_RGBA8, GL_BGRA, GL_UNSIGNED_BYTE},                     // A8R8G8B8
    {22, Drawable, 4, GL_RGB8, GL_BGRA, GL_UNSIGNED_BYTE},                      // X8R8G8B8
    {23, Drawable, 2, GL_RGB565, GL_RGB, GL_UNSIGNED_SHORT_5_6_5},              // R5G6B5
    {25, Drawable, 2, GL_RGB5_A1, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV},      // A1R5G5B5
    {24, Drawable, 2, GL_RGB8, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV},         // X1R5G5B5
    {26, Drawable, 2, GL_RGBA4, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV},        // A4R4G4B4
    {27, Sampled, 1, GL_RGB8, GL_RGB, GL_UNSIGNED_BYTE_3_3_2},                  // R3G3B2
    {28, Sampled, 1, GL_ALPHA, GL_ALPHA, GL_UNSIGNED_BYTE},                     // A8
    {30, Sampled, 2, GL_RGB8, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV},          // X4R4G4B4
    {31, Drawable, 4, GL_RGB10_A2, GL_RGBA, GL_UNSIGNED_INT_2_10_10_10_REV},    // A2B10G10R10
    {32, Drawable, 4, GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE},                     // A8B8G8R8
    {33, Drawable, 4, GL_RGB8, GL_RGBA, GL_UNSIGNED_BYTE},                      // X8B8G8R8
    {34, Drawable, 4, GL_RG16, GL_RG, GL_UNSIGNED_SHORT},                       // G16R16
    {35, Drawable, 4, GL_RGB10_A2, GL_BGRA, GL_UNSIGNED_INT_2_10_10_10_REV},    // A2R10G10B10
    {36, Drawable, 8, GL_RGBA16, GL_RGBA, GL_UNSIGNED_SHORT},                   // A16B16G16R16
    {50, Sampled, 1, GL_LUMINANCE, GL_LUMINANCE, GL_UNSIGNED_BYTE},             // L8
    {51, Sampled, 2, GL_LUMINANCE_ALPHA, GL_LUMINANCE_ALPHA, GL_UNSIGNED_BYTE}, // A8L8
    {81, Sampled, 2, GL_LUMINANCE16, GL_LUMINANCE, GL_UNSIGNED_SHORT},          // L16
    {111, Drawable, 2, GL_R16F, GL_RED, GL_HALF_FLOAT},                         // R16F
    {112, Drawable, 4, GL_RG16F, GL_RG, GL_HALF_FLOAT},                         // G16R16F
    {113, Drawable, 8, GL_RGBA16F, GL_RGBA, GL_HALF_FLOAT},                     // A16B16G16R16F
    {114, Drawable, 4, GL_R32F, GL_RED, GL_FLOAT},                              // R32F
    {115, Drawable, 8, GL_RG32F, GL_RG, GL_FLOAT},                              // G32R32F
    {116, Drawable, 16, GL_RGBA32F, GL_RGBA, GL_FLOAT},                         // A32B32G32R32F
    Blocks(FourCC("DXT1"), 8, GL_COMPRESSED_RGBA_S3TC_DXT1_EXT),
    Blocks(FourCC("DXT2"), 16, GL_COMPRESSED_RGBA_S3TC_DXT3_EXT),
    Blocks(FourCC("DXT3"), 16, GL_COMPRESSED_RGBA_S3TC_DXT3_EXT),
    Blocks(FourCC("DXT4"), 16, GL_COMPRESSED_RGBA_S3TC_DXT5_EXT),
    Blocks(FourCC("DXT5"), 16, GL_COMPRESSED_RGBA_S3TC_DXT5_EXT),
    {71, Depth, 4, GL_DEPTH_COMPONENT32, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT}, // D32
    {82, Depth, 4, GL_DEPTH_COMPONENT32F, GL_DEPTH_COMPONENT, GL_FLOAT},       // D32F
    DepthFormat(80, Depth),                                                    // D16
    DepthFormat(77, Depth),                                                    // D24X8
    DepthFormat(75, DepthStencil),                                             // D24S8
    DepthFormat(FourCC("INTZ"), DepthStencil),
    // Formats without a Direct3D number.
    {GL_R8, Drawable, 1, GL_R8, GL_RED, GL_UNSIGNED_BYTE},
    {GL_RG8, Drawable, 2, GL_RG8, GL_RG, GL_UNSIGNED_BYTE},
    {GL_RGB8, Drawable, 3, GL_RGB8, GL_RGB, GL_UNSIGNED_BYTE},
    {GL_RGBA4, Drawable, 2, GL_RGBA4, GL_RGBA, GL_UNSIGNED_SHORT_4_4_4_4},
    {GL_RGB5_A1, Drawable, 2, GL_RGB5_A1, GL_RGBA, GL_UNSIGNED_SHORT_5_5_5_1},
    {GL_RGB16F, Drawable, 6, GL_RGB16F, GL_RGB, GL_HALF_FLOAT},
    {GL_RGB32F, Drawable, 12, GL_RGB32F, GL_RGB, GL_FLOAT},
    {GL_R11F_G11F_B10F, Drawable, 4, GL_R11F_G11F_B10F, GL_RGB, GL_UNSIGNED_INT_10F_11F_11F_REV},
    {GL_RGB9_E5, Sampled, 4, GL_RGB9_E5, GL_RGB, GL_UNSIGNED_INT_5_9_9_9_REV},
    {GL_DEPTH_COMPONENT16, Depth, 2, GL_DEPTH_COMPONENT16, GL_DEPTH_COMPONENT, GL_UNSIGNED_SHORT},
    {GL_DEPTH_COMPONENT24, Depth, 4, GL_DEPTH_COMPONENT24, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT_24_8},
    {GL_DEPTH32F_STENCIL8, DepthStencil, 8, GL_DEPTH32F_STENCIL8, GL_DEPTH_STENCIL, GL_FLOAT_32_UNSIGNED_INT_24_8_REV},
    Blocks(kEtc1, 8, GL_COMPRESSED_RGB8_ETC2), // decoders for ETC2 read ETC1, too
    Blocks(GL_COMPRESSED_RGB8_ETC2, 8, GL_COMPRESSED_RGB8_ETC2),
    Blocks(GL_COMPRESSED_RGB8_PUNCHTHROUGH_ALPHA1_ETC2, 8, GL_COMPRESSED_RGB8_PUNCHTHROUGH_ALPHA1_ETC2),
    Blocks(GL_COMPRESSED_RGBA8_ETC2_EAC, 16, GL_COMPRESSED_RGBA8_ETC2_EAC),
    Blocks(GL_COMPRESSED_R11_EAC, 8, GL_COMPRESSED_R11_EAC),
    Blocks(GL_COMPRESSED_SIGNED_R11_EAC, 8, GL_COMPRESSED_SIGNED_R11_EAC),
    Blocks(GL_COMPRESSED_RG11_EAC, 16, GL_COMPRESSED_RG11_EAC),
    Blocks(GL_COMPRESSED_SIGNED_RG11_EAC, 16, GL_COMPRESSED_SIGNED_RG11_EAC),
    Astc(GL_COMPRESSED_RGBA_ASTC_4x4_KHR, 4, 4),
    Astc(GL_COMPRESSED_RGBA_ASTC_5x4_KHR, 5, 4),
    Astc(GL_COMPRESSED_RGBA_ASTC_5x5_KHR, 5, 5),
    Astc(GL_COMPRESSED_RGBA_ASTC_6x5_KHR, 6, 5),
    Astc(GL_COMPRESSED_RGBA_ASTC_6x6_KHR, 6, 6),
    Astc(GL_COMPRESSED_RGBA_ASTC_8x5_KHR, 8, 5),
    Astc(GL_COMPRESSED_RGBA_ASTC_8x6_KHR, 8, 6),
    Astc(GL_COMPRESSED_RGBA_ASTC_8x8_KHR, 8, 8),
    Astc(GL_COMPRESSED_RGBA_ASTC_10x5_KHR, 10, 5),
    Astc(GL_COMPRESSED_RGBA_ASTC_10x6_KHR, 10, 6),
    Astc(GL_COMPRESSED_RGBA_ASTC_10x8_KHR, 10, 8),
    Astc(GL_COMPRESSED_RGBA_ASTC_10x10_KHR, 10, 10),
    Astc(GL_COMPRESSED_RGBA_ASTC_12x10_KHR, 12, 10),
    Astc(GL_COMPRESSED_RGBA_ASTC_12x12_KHR, 12, 12),
};

} // namespace

std::span<const Format> GetFormats() { return kFormats; }

const Format *FindFormat(uint32_t code) {
    const Format *found = std::ranges::find(kFormats, code, &Format::code);
    return found == std::end(kFormats) ? nullptr : found;
}

const Format *FindFormat(uint32_t channels, uint32_t type) {
    const Format *found = std::ranges::find_if(
        kFormats, [=](const Format &format) { return format.channels == channels && format.type == type; });
    return found == std::end(kFormats) ? nullptr : found;
}

std::vector<uint32_t> GetCompressedFormats() {
    GLint count = 0;
    glGetIntegerv(GL_NUM_COMPRESSED_TEXTURE_FORMATS, &count);
    std::vector<GLint> listed(size_t(std::max(count, 0)));
    if (!listed.empty()) glGetIntegerv(GL_COMPRESSED_TEXTURE_FORMATS, listed.data());
    return CompleteCompressedFormats(listed);
}

std::vector<uint32_t> CompleteCompressedFormats(std::span<const int> listed) {
    std::vector<uint32_t> formats;
    for (const int format : listed) {
        if (format < 1 || format > 0x10000) break;
        formats.push_back(uint32_t(format));
    }
    // Drivers list only formats that suit any image. DXT1 with one bit of alpha is not among them, but belongs to the
    // same extension.
    const auto has = [&](uint32_t format) { return std::ranges::count(formats, format) > 0; };
    if (has(GL_COMPRESSED_RGB_S3TC_DXT1_EXT) && !has(GL_COMPRESSED_RGBA_S3TC_DXT1_EXT))
        formats.push_back(GL_COMPRESSED_RGBA_S3TC_DXT1_EXT);
    return formats;
}

} // namespace platform::gl
