/*
 * Keeps the tables that answer which pixel formats the driver can store. SetUpFormats fills them
 * once the entry points are loaded; after that the query functions only read them, without a lock,
 * so it must not run while other threads ask. Uncompressed formats are looked up by format and
 * type, compressed ones by their internal format. The way back from an internal format to its
 * pixels uses a constant table that does not depend on the driver.
 */
#include "engine/gl/Formats.h"

#include "engine/gl/GLEnumName.h"
#include "engine/gl/GLLog.h"
#include "engine/gl/MobileDevices.h"
#include "engine/kvimage/FormatTables.h"
#include "platform/gl/Formats.h"

#include <algorithm>

namespace kivo::gl {

namespace {

// Uncompressed formats only; compressed ones are in s_compressedFormats.
FormatTable s_formats;
std::vector<GLenum> s_compressedFormats;
bool s_isDesktop = false;

// One row of the reverse lookup: the format and type of the pixels that belong to an internal
// format.
struct InternalFormat {
    GLenum internal;
    GLenum format;
    GLenum type;
};

// Each internal format occurs once, but several can share the same pixels: GL_RGB8 and GL_SRGB8
// both give GL_RGB with GL_UNSIGNED_BYTE. So going to pixels and back need not return the same
// internal format. A row here does not mean that the driver supports the format.
constexpr InternalFormat kInternalFormats[] = {
    {GL_RGB, GL_RGB, GL_UNSIGNED_BYTE},
    {GL_RGBA, GL_RGBA, GL_UNSIGNED_BYTE},
    {GL_LUMINANCE_ALPHA, GL_LUMINANCE_ALPHA, GL_UNSIGNED_BYTE},
    {GL_LUMINANCE, GL_LUMINANCE, GL_UNSIGNED_BYTE},
    {GL_ALPHA, GL_ALPHA, GL_UNSIGNED_BYTE},
    {GL_BGRA, GL_BGRA, GL_UNSIGNED_BYTE},
    {GL_R8, GL_RED, GL_UNSIGNED_BYTE},
    {GL_R8_SNORM, GL_RED, GL_BYTE},
    {GL_R16F, GL_RED, GL_HALF_FLOAT},
    {GL_R32F, GL_RED, GL_FLOAT},
    {GL_R8UI, GL_RED_INTEGER, GL_UNSIGNED_BYTE},
    {GL_R8I, GL_RED_INTEGER, GL_BYTE},
    {GL_R16UI, GL_RED_INTEGER, GL_UNSIGNED_SHORT},
    {GL_R16I, GL_RED_INTEGER, GL_SHORT},
    {GL_R32UI, GL_RED_INTEGER, GL_UNSIGNED_INT},
    {GL_R32I, GL_RED_INTEGER, GL_INT},
    {GL_RG8, GL_RG, GL_UNSIGNED_BYTE},
    {GL_RG8_SNORM, GL_RG, GL_BYTE},
    {GL_RG16F, GL_RG, GL_HALF_FLOAT},
    {GL_RG32F, GL_RG, GL_FLOAT},
    {GL_RG8UI, GL_RG_INTEGER, GL_UNSIGNED_BYTE},
    {GL_RG8I, GL_RG_INTEGER, GL_BYTE},
    {GL_RG16UI, GL_RG_INTEGER, GL_UNSIGNED_SHORT},
    {GL_RG16I, GL_RG_INTEGER, GL_SHORT},
    {GL_RG32UI, GL_RG_INTEGER, GL_UNSIGNED_INT},
    {GL_RG32I, GL_RG_INTEGER, GL_INT},
    {GL_RGB8, GL_RGB, GL_UNSIGNED_BYTE},
    {GL_SRGB8, GL_RGB, GL_UNSIGNED_BYTE},
    {GL_RGB565, GL_RGB, GL_UNSIGNED_SHORT_5_6_5},
    {GL_RGB8_SNORM, GL_RGB, GL_BYTE},
    {GL_R11F_G11F_B10F, GL_RGB, GL_UNSIGNED_INT_10F_11F_11F_REV},
    {GL_RGB9_E5, GL_RGB, GL_UNSIGNED_INT_5_9_9_9_REV},
    {GL_RGB16F, GL_RGB, GL_HALF_FLOAT},
    {GL_RGB32F, GL_RGB, GL_FLOAT},
    {GL_RGB8UI, GL_RGB_INTEGER, GL_UNSIGNED_BYTE},
    {GL_RGB8I, GL_RGB_INTEGER, GL_BYTE},
    {GL_RGB16UI, GL_RGB_INTEGER, GL_UNSIGNED_SHORT},
    {GL_RGB16I, GL_RGB_INTEGER, GL_SHORT},
    {GL_RGB32UI, GL_RGB_INTEGER, GL_UNSIGNED_INT},
    {GL_RGB32I, GL_RGB_INTEGER, GL_INT},
    {GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE},
    {GL_SRGB8_ALPHA8, GL_RGBA, GL_UNSIGNED_BYTE},
    {GL_RGBA8_SNORM, GL_RGBA, GL_BYTE},
    {GL_RGB5_A1, GL_RGBA, GL_UNSIGNED_SHORT_5_5_5_1},
    {GL_RGBA4, GL_RGBA, GL_UNSIGNED_SHORT_4_4_4_4},
    {GL_RGB10_A2, GL_RGBA, GL_UNSIGNED_INT_2_10_10_10_REV},
    {GL_RGBA16F, GL_RGBA, GL_HALF_FLOAT},
    {GL_RGBA32F, GL_RGBA, GL_FLOAT},
    {GL_RGBA8UI, GL_RGBA_INTEGER, GL_UNSIGNED_BYTE},
    {GL_RGBA8I, GL_RGBA_INTEGER, GL_BYTE},
    {GL_RGB10_A2UI, GL_RGBA_INTEGER, GL_UNSIGNED_INT_2_10_10_10_REV},
    {GL_RGBA16UI, GL_RGBA_INTEGER, GL_UNSIGNED_SHORT},
    {GL_RGBA16I, GL_RGBA_INTEGER, GL_SHORT},
    {GL_RGBA32I, GL_RGBA_INTEGER, GL_INT},
    {GL_RGBA32UI, GL_RGBA_INTEGER, GL_UNSIGNED_INT},
    {GL_DEPTH_COMPONENT16, GL_DEPTH_COMPONENT, GL_UNSIGNED_SHORT},
    {GL_DEPTH_COMPONENT24, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT},
    {GL_DEPTH_COMPONENT32, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT},
    {GL_DEPTH_COMPONENT32F, GL_DEPTH_COMPONENT, GL_FLOAT},
    {GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8},
    {GL_DEPTH32F_STENCIL8, GL_DEPTH_STENCIL, GL_FLOAT_32_UNSIGNED_INT_24_8_REV},
    {GL_STENCIL_INDEX8, GL_STENCIL_INDEX, GL_UNSIGNED_BYTE},
};

} // namespace

FormatTable BuildFormatTable(GLInterface kind, const GLCaps &caps, bool sizedStorage) {
    // Only the mobile table takes `caps` and `sizedStorage` into account; the desktop table below
    // comes from the platform's list alone.
    if (kind != GLInterface::GL) return BuildMobileFormatTable(kind, caps, sizedStorage);
    FormatTable table;
    // Add keeps the first entry for a key. If two formats have the same channels and type, the one
    // that GetFormats lists first is used, so the order of that list matters. Formats that cannot
    // be drawn to get 0 as their sized format.
    for (const platform::gl::Format &format : platform::gl::GetFormats())
        if (format.kind != format.Compressed)
            Add(table, format.channels, format.type, format.internal, format.CanBeDrawnTo() ? format.internal : 0);
    return table;
}

void SetUpFormats(GLInterface kind, const GLCaps &caps) {
    s_compressedFormats = platform::gl::GetCompressedFormats();
    for (GLenum format : s_compressedFormats)
        GLLogInfo(0, "Supported Compress Format 0x%04x(%s)", format, GLEnumName(format));

    s_isDesktop = kind == GLInterface::GL;
    image::UseGLESHalfFloat(IsFirstES(kind));
    // These are function pointers, null if the driver lacks the function, so the entry points must
    // be loaded before this line. One of the three is enough to ask for sized formats.
    s_formats = BuildFormatTable(kind, caps, glTexStorage2D || glTexStorage2DEXT || glRenderbufferStorage);
}

bool HasDesktopFormats() { return s_isDesktop; }

// Both outputs are written in either case. An unknown pair leaves 0 in both, while a known one can
// have 0 in `sized` alone, so test `internal` to see whether the pixels are supported.
void GetInternalFormat(GLenum format, GLenum type, GLenum &internal, GLenum &sized) {
    auto found = s_formats.find({format, type});
    auto pair = found == s_formats.end() ? InternalFormatPair{} : found->second;
    internal = pair.internal;
    sized = pair.sized;
}

// True as well for entries whose sized format is 0.
bool IsFormatSupported(GLenum format, GLenum type) { return s_formats.contains({format, type}); }

bool IsCompressedFormatSupported(GLenum internal) {
    return std::find(s_compressedFormats.begin(), s_compressedFormats.end(), internal) != s_compressedFormats.end();
}

// For example, GL_RGB10_A2 gives GL_RGBA and GL_UNSIGNED_INT_2_10_10_10_REV. Compressed formats
// have no row, so they return false.
bool GetFormatOfInternalFormat(GLenum internal, GLenum &format, GLenum &type) {
    auto found = std::find_if(std::begin(kInternalFormats), std::end(kInternalFormats),
                              [&](const InternalFormat &known) { return known.internal == internal; });
    if (found == std::end(kInternalFormats)) return false;
    format = found->format;
    type = found->type;
    return true;
}

} // namespace kivo::gl
