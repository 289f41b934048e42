/*
 * Translates pixel formats to and from the numbers of scripts, Direct3D and OpenGL by searching
 * constant tables from the first row on. Three tables pair one code with one format and serve both
 * directions through FindFormat and FindCode. Format and type pairs of OpenGL have two tables
 * instead, kUploads for the way out and kFileFormats for the way in, because the two directions
 * accept different sets. The half float switch is the one piece of state that can change;
 * GetGLFormat reads it at each match.
 */
#include "engine/kvimage/FormatTables.h"

#include "engine/kvimage/GLNumbers.h"
#include "engine/kvimage/PixelFormats.h"
#include "platform/FourCC.h"

#include <atomic>
#include <span>

namespace kivo::image {

namespace {

using platform::FourCC;

// Pairs one number with one format. No table has a row with code 0, which lets FindCode return 0
// for "not found".
struct CodeRow {
    uint32_t code;
    PixelFormat format;
};

// Links a format to the two values that describe its pixels to OpenGL. kUploads is searched by the
// first field, kFileFormats by the other two.
struct UploadRow {
    PixelFormat format;
    gl::Format glFormat;
    gl::Type glType;
};

// Callers know formats by these numbers, so a new format needs a new number, and existing rows
// must keep theirs. Formats without a row, such as PF_DXT1_A1, get id 0.
constexpr CodeRow kIds[] = {
    {1, PF_R8G8B8},
    {2, PF_A8R8G8B8},
    {3, PF_R5G6B5},
    {4, PF_A1R5G5B5},
    {5, PF_A8},
    {6, PF_L8},
    {7, PF_X8R8G8B8},
    {8, PF_X1R5G5B5},
    {9, PF_R4G4B4A4},
    {10, PF_R4G4B4X4},
    {11, PF_A8L8},
    {12, PF_A16B16G16R16},
    {13, PF_R16f},
    {14, PF_G16fR16f},
    {15, PF_R32f},
    {16, PF_G32fR32f},
    {17, PF_A16fB16fG16fR16f},
    {18, PF_A32fB32fG32fR32f},
    {19, PF_D32},
    {20, PF_D15S1},
    {21, PF_D24S8},
    {22, PF_D24X8},
    {23, PF_D24X4S4},
    {24, PF_D16},
    {25, PF_A1},
    {26, PF_A4},
    {27, PF_DXT1},
    {28, PF_DXT3},
    {29, PF_DXT5},
    {30, PF_PVRTC_2bpp_RGB},
    {31, PF_PVRTC_2bpp_RGBA},
    {32, PF_PVRTC_4bpp_RGB},
    {33, PF_PVRTC_4bpp_RGBA},
    {34, PF_ETC1},
    {35, PF_B8G8R8},
    {36, PF_A8B8G8R8},
    {37, PF_X24S8D32f},
    {38, PF_ETC2_RGB8},
    {39, PF_ETC2_RGBA8},
};

// Direct3D numbers its plain formats, but identifies the DXT formats by four characters packed
// into an integer. Both kinds fit in one table because they are compared as plain 32-bit values.
constexpr CodeRow kD3DFormats[] = {
    {20, PF_R8G8B8},
    {21, PF_A8R8G8B8},
    {22, PF_X8R8G8B8},
    {23, PF_R5G6B5},
    {24, PF_X1R5G5B5},
    {25, PF_A1R5G5B5},
    {26, PF_A4R4G4B4},
    {27, PF_R3G3B2},
    {28, PF_A8},
    {29, PF_A8R3G3B2},
    {30, PF_X4R4G4B4},
    {31, PF_A2B10G10R10},
    {32, PF_A8B8G8R8},
    {33, PF_X8B8G8R8},
    {34, PF_G16R16},
    {35, PF_A2R10G10B10},
    {36, PF_A16B16G16R16},
    {50, PF_L8},
    {51, PF_A8L8},
    {52, PF_A4L4},
    {71, PF_D32},
    {73, PF_D15S1},
    {75, PF_D24S8},
    {77, PF_D24X8},
    {79, PF_D24X4S4},
    {80, PF_D16},
    {81, PF_L16},
    {82, PF_D32f},
    {83, PF_D24fS8},
    {111, PF_R16f},
    {112, PF_G16fR16f},
    {113, PF_A16fB16fG16fR16f},
    {114, PF_R32f},
    {115, PF_G32fR32f},
    {116, PF_A32fB32fG32fR32f},
    {118, PF_A1},
    {FourCC("DXT1"), PF_DXT1},
    {FourCC("DXT2"), PF_DXT2},
    {FourCC("DXT3"), PF_DXT3},
    {FourCC("DXT4"), PF_DXT4},
    {FourCC("DXT5"), PF_DXT5},
};

// ASTC formats are listed with their linear codes. Their sRGB codes are derived with kSRGBOffset,
// so adding them here as well would be redundant.
constexpr CodeRow kGLInternalFormats[] = {
    {0x83F0, PF_DXT1},
    {0x83F1, PF_DXT1_A1},
    {0x83F2, PF_DXT3},
    {0x83F3, PF_DXT5},
    {0x87EE, PF_ATC_RGBA_INTERPOLATED_ALPHA},
    {0x87F9, PF_3DC_X},
    {0x87FA, PF_3DC_XY},
    {0x8C00, PF_PVRTC_4bpp_RGB},
    {0x8C01, PF_PVRTC_2bpp_RGB},
    {0x8C02, PF_PVRTC_4bpp_RGBA},
    {0x8C03, PF_PVRTC_2bpp_RGBA},
    {0x8C92, PF_ATC_RGB},
    {0x8C93, PF_ATC_RGBA_EXPLICIT_ALPHA},
    {0x8D64, PF_ETC1},
    {0x9137, PF_PVRTC2_2bpp},
    {0x9138, PF_PVRTC2_4bpp},
    {0x9270, PF_EAC_R11},
    {0x9271, PF_EAC_SIGNED_R11},
    {0x9272, PF_EAC_RG11},
    {0x9273, PF_EAC_SIGNED_RG11},
    {0x9274, PF_ETC2_RGB8},
    {0x9276, PF_ETC2_RGB8A1},
    {0x9278, PF_ETC2_RGBA8},
    {0x93B0, PF_ASTC_RGBA_4x4},
    {0x93B1, PF_ASTC_RGBA_5x4},
    {0x93B2, PF_ASTC_RGBA_5x5},
    {0x93B3, PF_ASTC_RGBA_6x5},
    {0x93B4, PF_ASTC_RGBA_6x6},
    {0x93B5, PF_ASTC_RGBA_8x5},
    {0x93B6, PF_ASTC_RGBA_8x6},
    {0x93B7, PF_ASTC_RGBA_8x8},
    {0x93B8, PF_ASTC_RGBA_10x5},
    {0x93B9, PF_ASTC_RGBA_10x6},
    {0x93BA, PF_ASTC_RGBA_10x8},
    {0x93BB, PF_ASTC_RGBA_10x10},
    {0x93BC, PF_ASTC_RGBA_12x10},
    {0x93BD, PF_ASTC_RGBA_12x12},
    {0x93C0, PF_ASTC_RGBA_3x3x3},
    {0x93C1, PF_ASTC_RGBA_4x3x3},
    {0x93C2, PF_ASTC_RGBA_4x4x3},
    {0x93C3, PF_ASTC_RGBA_4x4x4},
    {0x93C4, PF_ASTC_RGBA_5x4x4},
    {0x93C5, PF_ASTC_RGBA_5x5x4},
    {0x93C6, PF_ASTC_RGBA_5x5x5},
    {0x93C7, PF_ASTC_RGBA_6x5x5},
    {0x93C8, PF_ASTC_RGBA_6x6x5},
    {0x93C9, PF_ASTC_RGBA_6x6x6},
};
// The code of an ASTC format with sRGB colors is larger by this than the code of the format without.
constexpr uint32_t kSRGBOffset = 0x20;

// Based on the byte order in memory: R8G8B8 is stored as B, G, R.
constexpr UploadRow kUploads[] = {
    {PF_R8G8B8, gl::BGR, gl::UnsignedByte},
    {PF_B8G8R8, gl::RGB, gl::UnsignedByte},
    {PF_R16G16B16, gl::BGR, gl::UnsignedShort},
    {PF_B16G16R16, gl::RGB, gl::UnsignedShort},
    {PF_A8R8G8B8, gl::BGRA, gl::UnsignedByte},
    {PF_X8R8G8B8, gl::BGRA, gl::UnsignedByte},
    {PF_A8B8G8R8, gl::RGBA, gl::UnsignedByte},
    {PF_A16R16G16B16, gl::BGRA, gl::UnsignedShort},
    {PF_A16B16G16R16, gl::RGBA, gl::UnsignedShort},
    {PF_A4R4G4B4, gl::BGRA, gl::UnsignedShort4444Rev},
    {PF_A4B4G4R4, gl::RGBA, gl::UnsignedShort4444Rev},
    {PF_R4G4B4A4, gl::RGBA, gl::UnsignedShort4444},
    {PF_B4G4R4A4, gl::BGRA, gl::UnsignedShort4444},
    {PF_R5G6B5, gl::RGB, gl::UnsignedShort565},
    {PF_B5G6R5, gl::RGB, gl::UnsignedShort565Rev},
    {PF_A1R5G5B5, gl::BGRA, gl::UnsignedShort1555Rev},
    {PF_R5G5B5A1, gl::RGBA, gl::UnsignedShort5551},
    {PF_A8, gl::Alpha, gl::UnsignedByte},
    {PF_A8L8, gl::LuminanceAlpha, gl::UnsignedByte},
    {PF_L8, gl::Luminance, gl::UnsignedByte},
    {PF_A16fB16fG16fR16f, gl::RGBA, gl::HalfFloat},
    {PF_R16f, gl::Red, gl::HalfFloat},
    {PF_R32f, gl::Red, gl::Float},
    {PF_R8, gl::Red, gl::UnsignedByte},
    {PF_G8R8, gl::RG, gl::UnsignedByte},
    {PF_B32fG32fR32f, gl::RGB, gl::Float},
    {PF_B10fG11fR11f, gl::RGB, gl::UnsignedInt10F11F11FRev},
    {PF_E5B9G9R9, gl::RGB, gl::UnsignedInt5999Rev},
    {PF_D16, gl::DepthComponent, gl::UnsignedShort},
    {PF_D32, gl::DepthComponent, gl::UnsignedInt},
    {PF_D32f, gl::DepthComponent, gl::Float},
    {PF_D24X8, gl::DepthComponent, gl::UnsignedInt248},
    {PF_D24S8, gl::DepthStencil, gl::UnsignedInt248},
    {PF_X24S8D32f, gl::DepthStencil, gl::Float32UnsignedInt248Rev},
    {PF_S8, gl::StencilIndex, gl::UnsignedByte},
};

// The formats that image files mean by these pairs. Signed types have the same format as unsigned ones.
constexpr UploadRow kFileFormats[] = {
    {PF_D16, gl::DepthComponent, gl::UnsignedShort},
    {PF_D32, gl::DepthComponent, gl::UnsignedInt},
    {PF_D32f, gl::DepthComponent, gl::Float},
    {PF_D24X8, gl::DepthComponent, gl::UnsignedInt248},
    {PF_R8s, gl::Red, gl::Byte},
    {PF_R8, gl::Red, gl::UnsignedByte},
    {PF_R32f, gl::Red, gl::Float},
    {PF_R16f, gl::Red, gl::HalfFloat},
    {PF_B8G8R8, gl::RGB, gl::Byte},
    {PF_B8G8R8, gl::RGB, gl::UnsignedByte},
    {PF_B16G16R16, gl::RGB, gl::Short},
    {PF_B16G16R16, gl::RGB, gl::UnsignedShort},
    {PF_B32G32R32, gl::RGB, gl::Int},
    {PF_B32G32R32, gl::RGB, gl::UnsignedInt},
    {PF_R3G3B2, gl::RGB, gl::UnsignedByte332},
    {PF_B2G3R3, gl::RGB, gl::UnsignedByte233Rev},
    {PF_R5G6B5, gl::RGB, gl::UnsignedShort565},
    {PF_B5G6R5, gl::RGB, gl::UnsignedShort565Rev},
    {PF_R8G8B8, gl::BGR, gl::Byte},
    {PF_R8G8B8, gl::BGR, gl::UnsignedByte},
    {PF_R16G16B16, gl::BGR, gl::Short},
    {PF_R16G16B16, gl::BGR, gl::UnsignedShort},
    {PF_R32G32B32, gl::BGR, gl::Int},
    {PF_R32G32B32, gl::BGR, gl::UnsignedInt},
    {PF_B3G3R2, gl::BGR, gl::UnsignedByte332},
    {PF_R2G3B3, gl::BGR, gl::UnsignedByte233Rev},
    {PF_B5G6R5, gl::BGR, gl::UnsignedShort565},
    {PF_R5G6B5, gl::BGR, gl::UnsignedShort565Rev},
    {PF_A8B8G8R8, gl::RGBA, gl::Byte},
    {PF_A8B8G8R8, gl::RGBA, gl::UnsignedByte},
    {PF_A8B8G8R8, gl::RGBA, gl::UnsignedInt8888Rev},
    {PF_A16B16G16R16, gl::RGBA, gl::Short},
    {PF_A16B16G16R16, gl::RGBA, gl::UnsignedShort},
    {PF_R4G4B4A4, gl::RGBA, gl::UnsignedShort4444},
    {PF_R5G5B5A1, gl::RGBA, gl::UnsignedShort5551},
    {PF_R8G8B8A8, gl::RGBA, gl::UnsignedInt8888},
    {PF_R10G10B10A2, gl::RGBA, gl::UnsignedInt1010102},
    {PF_A4B4G4R4, gl::RGBA, gl::UnsignedShort4444Rev},
    {PF_A1B5G5R5, gl::RGBA, gl::UnsignedShort1555Rev},
    {PF_A2B10G10R10, gl::RGBA, gl::UnsignedInt2101010Rev},
    {PF_A8R8G8B8, gl::BGRA, gl::Byte},
    {PF_A8R8G8B8, gl::BGRA, gl::UnsignedByte},
    {PF_A8R8G8B8, gl::BGRA, gl::UnsignedInt8888Rev},
    {PF_A16R16G16B16, gl::BGRA, gl::Short},
    {PF_A16R16G16B16, gl::BGRA, gl::UnsignedShort},
    {PF_B4G4R4A4, gl::BGRA, gl::UnsignedShort4444},
    {PF_B5G5R5A1, gl::BGRA, gl::UnsignedShort5551},
    {PF_B8G8R8A8, gl::BGRA, gl::UnsignedInt8888},
    {PF_B10G10R10A2, gl::BGRA, gl::UnsignedInt1010102},
    {PF_A4R4G4B4, gl::BGRA, gl::UnsignedShort4444Rev},
    {PF_A1R5G5B5, gl::BGRA, gl::UnsignedShort1555Rev},
    {PF_A2R10G10B10, gl::BGRA, gl::UnsignedInt2101010Rev},
    {PF_D24S8, gl::DepthStencil, gl::UnsignedInt248},
    {PF_X24S8D32f, gl::DepthStencil, gl::Float32UnsignedInt248Rev},
};

// Atomic because the renderer may set it while other threads are converting formats. The tables
// are constant and need no such protection.
std::atomic<bool> useGLESHalfFloat = false;

// Returns the format of the first row with this code, or an empty format, which callers can test
// like a bool.
PixelFormat FindFormat(std::span<const CodeRow> table, uint32_t code) {
    for (const CodeRow &row : table)
        if (row.code == code) return row.format;
    return {};
}

// The reverse search. If a format were listed twice, the earlier row would decide its code, so the
// order would start to matter.
uint32_t FindCode(std::span<const CodeRow> table, PixelFormat format) {
    for (const CodeRow &row : table)
        if (row.format == format) return row.code;
    return 0;
}

} // namespace

// A negative id becomes a huge unsigned number, for example -1 becomes 0xFFFFFFFF. No row has it,
// so the result is an empty format.
PixelFormat PixelFormatFromId(int id) { return FindFormat(kIds, uint32_t(id)); }
int PixelFormatToId(PixelFormat format) { return int(FindCode(kIds, format)); }

PixelFormat FromD3DFormat(uint32_t code) { return FindFormat(kD3DFormats, code); }
// Direct3D has a single code for DXT1 with and without alpha. The way back gives PF_DXT1, so a
// round trip loses the distinction.
uint32_t ToD3DFormat(PixelFormat format) { return FindCode(kD3DFormats, format == PF_DXT1_A1 ? PF_DXT1 : format); }

PixelFormat FromGLInternalFormat(uint32_t internalFormat) {
    // The range spans the sRGB codes of both 2D and 3D blocks. For example, 0x93D4 - 0x20 =
    // 0x93B4, which is PF_ASTC_RGBA_6x6. The gap between the two groups, 0x93DE and 0x93DF, maps
    // to 0x93BE and 0x93BF, which have no row and give an empty format.
    bool srgb = internalFormat >= 0x93D0 && internalFormat <= 0x93E9;
    PixelFormat format = FindFormat(kGLInternalFormats, internalFormat - (srgb ? kSRGBOffset : 0));
    // An empty format is returned as it is, so that an unknown code can't turn into a format that
    // has nothing but its sRGB flag.
    return format ? format.SetSRGB(srgb) : format;
}

uint32_t ToGLInternalFormat(PixelFormat format) {
    // Relies on the ASTC types being the last ones of CompressionType: a type declared after them
    // would be treated as ASTC here. An sRGB format of another compression is looked up with its
    // flag still set.
    bool srgb = format.IsSRGB() && format.GetCompressionType() >= CompressionType::ASTC_RGBA_4x4;
    // The table has linear formats, so the flag must be removed before the search and is expressed
    // by the offset afterwards.
    uint32_t code = FindCode(kGLInternalFormats, srgb ? format.SetSRGB(false) : format);
    // The offset is added to a code that was found. Otherwise an unknown sRGB format would yield
    // 0x20 instead of 0.
    return code && srgb ? code + kSRGBOffset : code;
}

// Packed types describe a whole word: PF_A4R4G4B4 has blue in the lowest four bits and alpha in
// the highest, which is BGRA with a reversed 4444 type. If the format has no row, both outputs
// keep their previous values.
bool GetGLFormat(PixelFormat format, uint32_t &glFormat, uint32_t &glType) {
    for (const UploadRow &row : kUploads) {
        if (row.format != format) continue;
        glFormat = row.glFormat;
        // The table stores the desktop code, which is replaced here if the switch is on. The
        // result then can't be passed back to FromGLFormat, because kFileFormats has no row with
        // HalfFloatES.
        glType = row.glType == gl::HalfFloat && useGLESHalfFloat ? gl::HalfFloatES : row.glType;
        return true;
    }
    return false;
}

// Two pairs can mean the same layout: RGB with UnsignedShort565Rev and BGR with UnsignedShort565
// both put red in the low bits, so both give PF_B5G6R5. Red is the one format where Byte has a
// result of its own, PF_R8s. Alpha, luminance, RG and stencil pairs have no row and give an empty
// format, although GetGLFormat can return them.
PixelFormat FromGLFormat(uint32_t glFormat, uint32_t glType) {
    for (const UploadRow &row : kFileFormats)
        if (row.glFormat == glFormat && row.glType == glType) return row.format;
    return {};
}

// Affects later calls of GetGLFormat. Values that were returned before stay as they are, so this
// must be set before the first upload.
void UseGLESHalfFloat(bool on) { useGLESHalfFloat = on; }

} // namespace kivo::image
