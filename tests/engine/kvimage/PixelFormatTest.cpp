#include "engine/kvimage/FormatTables.h"
#include "engine/kvimage/PixelFormats.h"

#include <gtest/gtest.h>

namespace kivo::image {
namespace {

TEST(PixelFormat, HasFixedNumbers) {
    EXPECT_EQ(PF_R8G8B8.Packed(), 0x0000204080C20200u);
    EXPECT_EQ(PF_A8R8G8B8.Packed(), 0x0810203080820500u);
    EXPECT_EQ(PF_X24S8D32f.Packed(), 0x0002806081C60100u);
    EXPECT_EQ(PF_A16fB16fG16fR16f.Packed(), 0x900A403901240500u);
    EXPECT_EQ(PF_R9fG9fB9fA5f.Packed(), 0x8516244890E24200u);
    EXPECT_EQ(PF_G3B5R5G3.Packed(), 0x030C14205100C300u);
    EXPECT_EQ(PF_s_DXT1.Packed(), 0x103u);
    EXPECT_EQ(PF_ASTC_RGBA_6x6x6.Packed(), 0x3101u);
}

TEST(PixelFormat, ConvertsToTextAndBack) {
    struct {
        PixelFormat format;
        const char *name;
    } const cases[] = {
        {PF_A8R8G8B8, "A8R8G8B8"},
        {PF_u_A8sB8sG8sR8s, "u_A8sB8sG8sR8s"},
        {PF_A16fB16fG16fR16f, "A16fB16fG16fR16f"},
        {PF_D24X4S4, "D24X4S4"},
        {PF_s_DXT1, "s_DXT1"},
        {PF_3DC_XY, "3DC_XY"},
        {PF_s_ASTC_RGBA_12x12, "s_ASTC_RGBA_12x12"},
        {PF_ASTC_RGBA_3x3x3, "ASTC_RGBA_3x3x3"},
    };
    for (const auto &c : cases) {
        PixelFormatDesc desc;
        EXPECT_EQ(c.format.ToString(), c.name);
        ASSERT_TRUE(c.format.Decode(desc)) << c.name;
        EXPECT_EQ(PixelFormat::Encode(desc), c.format) << c.name;
    }
}

TEST(PixelFormat, RefusesUnknownFormats) {
    for (PixelFormat format : {PixelFormat(), PixelFormat(0x1), PixelFormat(0x3301), PF_R64f}) {
        PixelFormatDesc desc;
        EXPECT_FALSE(format.Decode(desc));
        EXPECT_EQ(format.ToString(), "INVALID_PIXEL_FORMAT");
        EXPECT_EQ(format.GetPitch(4, 2), 0u);
        EXPECT_EQ(format.GetDataSize(4, 4, 2), 0u);
    }
    EXPECT_NO_THROW(PixelFormat(0x3201).ToString());
}

TEST(PixelFormat, ReportsItsChannels) {
    EXPECT_EQ(PF_R5G6B5.GetChannelCount(), 3u);
    EXPECT_TRUE(PF_A1.HasAlpha());
    EXPECT_TRUE(PF_X8R8G8B8.HasAlphaOrX() && !PF_X8R8G8B8.HasAlpha());
    EXPECT_TRUE(PF_D24S8.IsDepth() && PF_D24S8.HasStencil());
    EXPECT_TRUE(PF_P8.IsPalettized());
    EXPECT_FALSE(PF_DXT5.HasAlpha());
    EXPECT_EQ(PF_DXT5.GetChannelCount(), 0u);
}

TEST(PixelFormat, ComputesSizes) {
    struct {
        PixelFormat format;
        uint32_t width, height, alignShift, pitch, size;
    } const cases[] = {
        {PF_A8R8G8B8, 3, 2, 2, 12, 24},
        {PF_R8G8B8, 3, 2, 2, 12, 24},
        {PF_R8G8B8, 3, 2, 0, 9, 18},
        {PF_A4, 3, 1, 0, 2, 2},
        {PF_A1, 9, 1, 0, 2, 2},
        {PF_DXT1, 0, 0, 0, 0, 8},
        {PF_DXT5, 7, 5, 2, 0, 64},
        {PF_PVRTC_4bpp_RGB, 4, 4, 0, 0, 32},
        {PF_PVRTC_2bpp_RGB, 1, 1, 0, 0, 32},
        {PF_ASTC_RGBA_10x5, 11, 5, 0, 0, 32},
        {PF_ASTC_RGBA_4x4x4, 8, 8, 0, 0, 0},
        // The size does not fit into 32 bits.
        {PF_DXT1, 0x20000, 0x20000, 0, 0, 0},
        {PF_A8R8G8B8, 0x10000, 0x10000, 0, 0x40000, 0},
        {PF_A8R8G8B8, 0x40000000, 1, 0, 0, 0},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(c.format.GetPitch(c.width, c.alignShift), c.pitch) << c.format.ToString() << c.width;
        EXPECT_EQ(c.format.GetDataSize(c.width, c.height, c.alignShift), c.size) << c.format.ToString() << c.width;
    }
    EXPECT_EQ(PF_ASTC_RGBA_4x4x3.GetVolumeDataSize(8, 8, 4, 0), 128u);
    EXPECT_EQ(PF_ASTC_RGBA_6x6x5.GetVolumeDataSize(6, 6, 5, 0), 16u);
    EXPECT_EQ(PF_R8G8B8.GetVolumeDataSize(3, 2, 5, 2), 120u);
    EXPECT_EQ(PF_L8.GetVolumeDataSize(0x10000, 0x100, 0x100, 0), 0u);
}

TEST(PixelFormat, ReportsWholeBitsAndBytesPerPixel) {
    struct {
        PixelFormat format;
        uint32_t bits, bitPixels, bytes, bytePixels;
    } const cases[] = {
        {PF_R5G6B5, 16, 1, 2, 1},
        {PF_A4, 4, 1, 1, 2},
        {PF_R1, 1, 1, 1, 8},
        {PF_DXT1, 4, 1, 1, 2},
        {PF_PVRTC_2bpp_RGB, 2, 1, 1, 4},
        {PF_ASTC_RGBA_5x4, 128, 20, 16, 20},
        {PF_ASTC_RGBA_8x8, 2, 1, 1, 4},
        {PF_ASTC_RGBA_4x4x4, 0, 0, 0, 0},
    };
    for (const auto &c : cases) {
        uint32_t pixels;
        EXPECT_EQ(c.format.GetBitsPerPixel(pixels), c.bits) << c.format.ToString();
        EXPECT_EQ(pixels, c.bitPixels) << c.format.ToString();
        EXPECT_EQ(c.format.GetBytesPerPixel(pixels), c.bytes) << c.format.ToString();
        EXPECT_EQ(pixels, c.bytePixels) << c.format.ToString();
    }
}

TEST(FormatTables, ConvertInBothDirections) {
    for (int id = 1; id < 40; ++id) EXPECT_EQ(PixelFormatToId(PixelFormatFromId(id)), id);
    EXPECT_EQ(PixelFormatFromId(2), PF_A8R8G8B8);
    EXPECT_FALSE(PixelFormatFromId(0));
    EXPECT_FALSE(PixelFormatFromId(40));
    EXPECT_EQ(PixelFormatToId(PF_DXT1_A1), 0);

    EXPECT_EQ(ToD3DFormat(PF_DXT1), 0x31545844u);
    EXPECT_EQ(ToD3DFormat(PF_DXT1_A1), 0x31545844u);
    EXPECT_EQ(FromD3DFormat(0x31545844), PF_DXT1);
    EXPECT_EQ(ToD3DFormat(PF_A8B8G8R8), 32u);

    for (uint32_t code = 0x93B0; code <= 0x93E9; ++code)
        if (PixelFormat format = FromGLInternalFormat(code)) {
            EXPECT_EQ(ToGLInternalFormat(format), code);
        }
    EXPECT_EQ(ToGLInternalFormat(PF_ASTC_RGBA_8x8), 0x93B7u);
    EXPECT_EQ(ToGLInternalFormat(PF_s_ASTC_RGBA_4x4), 0x93D0u);
    EXPECT_EQ(ToGLInternalFormat(PF_s_ASTC_RGBA_6x6x6), 0x93E9u);
    EXPECT_EQ(ToGLInternalFormat(PF_s_DXT1), 0u);
    EXPECT_FALSE(FromGLInternalFormat(0x93CA));
}

TEST(FormatTables, GiveTheFormatForUploads) {
    constexpr uint32_t rgb = 0x1907, rgba = 0x1908, bgr = 0x80E0, bgra = 0x80E1;
    constexpr uint32_t ubyte = 0x1401, ushort = 0x1403, half = 0x140B, halfES = 0x8D61;
    struct {
        PixelFormat format;
        uint32_t glFormat, glType;
    } const cases[] = {
        {PF_R8G8B8, bgr, ubyte},         {PF_B8G8R8, rgb, ubyte},           {PF_X8R8G8B8, bgra, ubyte},
        {PF_R16G16B16, bgr, ushort},     {PF_B16G16R16, rgb, ushort},       {PF_A8B8G8R8, rgba, ubyte},
        {PF_A16B16G16R16, rgba, ushort}, {PF_A16fB16fG16fR16f, rgba, half},
    };
    for (const auto &c : cases) {
        uint32_t format = 0, type = 0;
        EXPECT_TRUE(GetGLFormat(c.format, format, type));
        EXPECT_EQ(format, c.glFormat) << c.format.ToString();
        EXPECT_EQ(type, c.glType) << c.format.ToString();
    }
    uint32_t format = 7, type = 7;
    EXPECT_FALSE(GetGLFormat(PF_B8G8R8A8, format, type));
    EXPECT_EQ(format + type, 14u);
    UseGLESHalfFloat(true);
    EXPECT_TRUE(GetGLFormat(PF_R16f, format, type));
    EXPECT_EQ(type, halfES);
    UseGLESHalfFloat(false);

    EXPECT_EQ(FromGLFormat(rgba, 0x8035), PF_R8G8B8A8);
    EXPECT_EQ(FromGLFormat(bgr, ushort), PF_R16G16B16);
    EXPECT_FALSE(FromGLFormat(0x1906, ubyte)); // GL_ALPHA
}

} // namespace
} // namespace kivo::image
