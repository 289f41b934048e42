#include "platform/d3d9/gl/Formats.h"

#include <algorithm>

namespace platform::d3d9 {
namespace {

using enum Format::Kind;

constexpr D3DFORMAT Code(uint32_t number) { return D3DFORMAT(number); }

// Depths are copied only between pictures of one internal format, and a texture of depths is always INTZ: so the lesser
// formats are kept like that one.
constexpr Format DepthFormat(D3DFORMAT code, Format::Kind kind) {
    return {code, kind, 4, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8};
}

constexpr Format kFormats[] = {
    {Code(20), Drawable, 3, GL_RGB8, GL_BGR, GL_UNSIGNED_BYTE}, // R8G8B8
    {D3DFMT_A8R8G8B8, Drawable, 4, GL_RGBA8, GL_BGRA, GL_UNSIGNED_BYTE},
    {D3DFMT_X8R8G8B8, Drawable, 4, GL_RGB8, GL_BGRA, GL_UNSIGNED_BYTE},
    {D3DFMT_R5G6B5, Drawable, 2, GL_RGB565, GL_RGB, GL_UNSIGNED_SHORT_5_6_5},
    {D3DFMT_X1R5G5B5, Drawable, 2, GL_RGB8, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV},
    {Code(25), Drawable, 2, GL_RGB5_A1, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV},   // A1R5G5B5
    {Code(26), Drawable, 2, GL_RGBA4, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV},     // A4R4G4B4
    {Code(27), Sampled, 1, GL_RGB8, GL_RGB, GL_UNSIGNED_BYTE_3_3_2},               // R3G3B2
    {Code(28), Sampled, 1, GL_ALPHA8, GL_ALPHA, GL_UNSIGNED_BYTE},                 // A8
    {Code(30), Sampled, 2, GL_RGB8, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV},       // X4R4G4B4
    {Code(31), Drawable, 4, GL_RGB10_A2, GL_RGBA, GL_UNSIGNED_INT_2_10_10_10_REV}, // A2B10G10R10
    {D3DFMT_A8B8G8R8, Drawable, 4, GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE},
    {Code(33), Drawable, 4, GL_RGB8, GL_RGBA, GL_UNSIGNED_BYTE},                        // X8B8G8R8
    {Code(34), Drawable, 4, GL_RG16, GL_RG, GL_UNSIGNED_SHORT},                         // G16R16
    {Code(35), Drawable, 4, GL_RGB10_A2, GL_BGRA, GL_UNSIGNED_INT_2_10_10_10_REV},      // A2R10G10B10
    {Code(36), Drawable, 8, GL_RGBA16, GL_RGBA, GL_UNSIGNED_SHORT},                     // A16B16G16R16
    {Code(50), Sampled, 1, GL_LUMINANCE8, GL_LUMINANCE, GL_UNSIGNED_BYTE},              // L8
    {Code(51), Sampled, 2, GL_LUMINANCE8_ALPHA8, GL_LUMINANCE_ALPHA, GL_UNSIGNED_BYTE}, // A8L8
    {Code(81), Sampled, 2, GL_LUMINANCE16, GL_LUMINANCE, GL_UNSIGNED_SHORT},            // L16
    {Code(111), Drawable, 2, GL_R16F, GL_RED, GL_HALF_FLOAT},                           // R16F
    {Code(112), Drawable, 4, GL_RG16F, GL_RG, GL_HALF_FLOAT},                           // G16R16F
    {D3DFMT_A16B16G16R16F, Drawable, 8, GL_RGBA16F, GL_RGBA, GL_HALF_FLOAT},
    {Code(114), Drawable, 4, GL_R32F, GL_RED, GL_FLOAT},      // R32F
    {Code(115), Drawable, 8, GL_RG32F, GL_RG, GL_FLOAT},      // G32R32F
    {Code(116), Drawable, 16, GL_RGBA32F, GL_RGBA, GL_FLOAT}, // A32B32G32R32F
    {Code(FourCC("DXT1")), Compressed, 8, GL_COMPRESSED_RGBA_S3TC_DXT1_EXT},
    {Code(FourCC("DXT2")), Compressed, 16, GL_COMPRESSED_RGBA_S3TC_DXT3_EXT},
    {Code(FourCC("DXT3")), Compressed, 16, GL_COMPRESSED_RGBA_S3TC_DXT3_EXT},
    {Code(FourCC("DXT4")), Compressed, 16, GL_COMPRESSED_RGBA_S3TC_DXT5_EXT},
    {Code(FourCC("DXT5")), Compressed, 16, GL_COMPRESSED_RGBA_S3TC_DXT5_EXT},
    {D3DFMT_D32, Depth, 4, GL_DEPTH_COMPONENT32, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT},
    DepthFormat(D3DFMT_D16, Depth),
    DepthFormat(D3DFMT_D24X8, Depth),
    DepthFormat(D3DFMT_D24S8, DepthStencil),
    DepthFormat(D3DFMT_INTZ, DepthStencil),
};

} // namespace

const Format *FindFormat(D3DFORMAT code) {
    const Format *found = std::ranges::find(kFormats, code, &Format::code);
    return found == std::end(kFormats) ? nullptr : found;
}

} // namespace platform::d3d9
