/*
 * Names the numbers by which OpenGL identifies the layout and the component type of pixels. The
 * enums are unscoped and based on uint32_t, so their values can be compared with codes read from
 * files without casts.
 */
#pragma once

#include <cstdint>

// OpenGL's constants for pixel data, which are used in image files and for uploads.
namespace kivo::image::gl {

enum Format : uint32_t {
    StencilIndex = 0x1901,
    DepthComponent = 0x1902,
    Red = 0x1903,
    Alpha = 0x1906,
    RGB = 0x1907,
    RGBA = 0x1908,
    Luminance = 0x1909,
    LuminanceAlpha = 0x190A,
    BGR = 0x80E0,
    BGRA = 0x80E1,
    RG = 0x8227,
    DepthStencil = 0x84F9,
    // ImageCompBlks writes this to the header of a file whose alpha image is PF_A8.
    Alpha8 = 0x803C, // an internal format
};

// In packed types with Rev, the first component is in the lowest bits; in those without, it is in
// the highest.
enum Type : uint32_t {
    Byte = 0x1400,
    UnsignedByte = 0x1401,
    Short = 0x1402,
    UnsignedShort = 0x1403,
    Int = 0x1404,
    UnsignedInt = 0x1405,
    Float = 0x1406,
    HalfFloat = 0x140B,
    UnsignedByte332 = 0x8032,
    UnsignedShort4444 = 0x8033,
    UnsignedShort5551 = 0x8034,
    UnsignedInt8888 = 0x8035,
    UnsignedInt1010102 = 0x8036,
    UnsignedByte233Rev = 0x8362,
    UnsignedShort565 = 0x8363,
    UnsignedShort565Rev = 0x8364,
    UnsignedShort4444Rev = 0x8365,
    UnsignedShort1555Rev = 0x8366,
    UnsignedInt8888Rev = 0x8367,
    UnsignedInt2101010Rev = 0x8368,
    UnsignedInt248 = 0x84FA,
    UnsignedInt10F11F11FRev = 0x8C3B,
    UnsignedInt5999Rev = 0x8C3E,
    HalfFloatES = 0x8D61,
    Float32UnsignedInt248Rev = 0x8DAD,
};

} // namespace kivo::image::gl
