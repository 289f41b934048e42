#include "platform/gl/Formats.h"

#include <GL/gl.h>

#include <algorithm>

namespace platform::gl {
namespace {

using enum Format::Kind;

constexpr uint32_t FourCC(const char (&text)[5]) {
    uint32_t code = 0;
    for (int index = 3; index >= 0; --index) code = code << 8 | uint8_t(text[index]);
    return code;
}

// Depths are copied only between pictures of one internal format, and a texture of depths is always INTZ: so the lesser
// formats are kept like that one.
constexpr Format DepthFormat(uint32_t code, Format::Kind kind) {
    return {code, kind, 4, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8};
}

constexpr Format kFormats[] = {
    {20, Drawable, 3, GL_RGB8, GL_BGR, GL_UNSIGNED_BYTE},                         // R8G8B8
    {21, Drawable, 4, GL_RGBA8, GL_BGRA, GL_UNSIGNED_BYTE},                       // A8R8G8B8
    {22, Drawable, 4, GL_RGB8, GL_BGRA, GL_UNSIGNED_BYTE},                        // X8R8G8B8
    {23, Drawable, 2, GL_RGB565, GL_RGB, GL_UNSIGNED_SHORT_5_6_5},                // R5G6B5
    {24, Drawable, 2, GL_RGB8, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV},           // X1R5G5B5
    {25, Drawable, 2, GL_RGB5_A1, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV},        // A1R5G5B5
    {26, Drawable, 2, GL_RGBA4, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV},          // A4R4G4B4
    {27, Sampled, 1, GL_RGB8, GL_RGB, GL_UNSIGNED_BYTE_3_3_2},                    // R3G3B2
    {28, Sampled, 1, GL_ALPHA8, GL_ALPHA, GL_UNSIGNED_BYTE},                      // A8
    {30, Sampled, 2, GL_RGB8, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV},            // X4R4G4B4
    {31, Drawable, 4, GL_RGB10_A2, GL_RGBA, GL_UNSIGNED_INT_2_10_10_10_REV},      // A2B10G10R10
    {32, Drawable, 4, GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE},                       // A8B8G8R8
    {33, Drawable, 4, GL_RGB8, GL_RGBA, GL_UNSIGNED_BYTE},                        // X8B8G8R8
    {34, Drawable, 4, GL_RG16, GL_RG, GL_UNSIGNED_SHORT},                         // G16R16
    {35, Drawable, 4, GL_RGB10_A2, GL_BGRA, GL_UNSIGNED_INT_2_10_10_10_REV},      // A2R10G10B10
    {36, Drawable, 8, GL_RGBA16, GL_RGBA, GL_UNSIGNED_SHORT},                     // A16B16G16R16
    {50, Sampled, 1, GL_LUMINANCE8, GL_LUMINANCE, GL_UNSIGNED_BYTE},              // L8
    {51, Sampled, 2, GL_LUMINANCE8_ALPHA8, GL_LUMINANCE_ALPHA, GL_UNSIGNED_BYTE}, // A8L8
    {81, Sampled, 2, GL_LUMINANCE16, GL_LUMINANCE, GL_UNSIGNED_SHORT},            // L16
    {111, Drawable, 2, GL_R16F, GL_RED, GL_HALF_FLOAT},                           // R16F
    {112, Drawable, 4, GL_RG16F, GL_RG, GL_HALF_FLOAT},                           // G16R16F
    {113, Drawable, 8, GL_RGBA16F, GL_RGBA, GL_HALF_FLOAT},                       // A16B16G16R16F
    {114, Drawable, 4, GL_R32F, GL_RED, GL_FLOAT},                                // R32F
    {115, Drawable, 8, GL_RG32F, GL_RG, GL_FLOAT},                                // G32R32F
    {116, Drawable, 16, GL_RGBA32F, GL_RGBA, GL_FLOAT},                           // A32B32G32R32F
    {FourCC("DXT1"), Compressed, 8, GL_COMPRESSED_RGBA_S3TC_DXT1_EXT},
    {FourCC("DXT2"), Compressed, 16, GL_COMPRESSED_RGBA_S3TC_DXT3_EXT},
    {FourCC("DXT3"), Compressed, 16, GL_COMPRESSED_RGBA_S3TC_DXT3_EXT},
    {FourCC("DXT4"), Compressed, 16, GL_COMPRESSED_RGBA_S3TC_DXT5_EXT},
    {FourCC("DXT5"), Compressed, 16, GL_COMPRESSED_RGBA_S3TC_DXT5_EXT},
    {71, Depth, 4, GL_DEPTH_COMPONENT32, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT}, // D32
    DepthFormat(80, Depth),                                                    // D16
    DepthFormat(77, Depth),                                                    // D24X8
    DepthFormat(75, DepthStencil),                                             // D24S8
    DepthFormat(FourCC("INTZ"), DepthStencil),
};

} // namespace

const Format *FindFormat(uint32_t code) {
    const Format *found = std::ranges::find(kFormats, code, &Format::code);
    return found == std::end(kFormats) ? nullptr : found;
}

} // namespace platform::gl
