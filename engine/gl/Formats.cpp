#include "engine/gl/Formats.h"

#include "engine/gl/GLEnumName.h"
#include "engine/gl/GLLog.h"
#include "engine/gl/MobileDevices.h"
#include "engine/kvimage/FormatTables.h"

#include <algorithm>

namespace kivo::gl {

namespace {

FormatTable s_formats;
std::vector<GLenum> s_compressedFormats;

struct InternalFormat {
    GLenum internal;
    GLenum format;
    GLenum type;
};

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

void AddDepth(FormatTable &table) {
    auto add = [&](GLenum format, GLenum type, GLenum internal) { Add(table, format, type, internal, internal); };
    add(GL_DEPTH_COMPONENT, GL_UNSIGNED_SHORT, GL_DEPTH_COMPONENT16);
    add(GL_DEPTH_COMPONENT, GL_UNSIGNED_INT, GL_DEPTH_COMPONENT32);
    add(GL_DEPTH_COMPONENT, GL_UNSIGNED_INT_24_8, GL_DEPTH_COMPONENT24);
    add(GL_DEPTH_COMPONENT, GL_FLOAT, GL_DEPTH_COMPONENT32F);
    add(GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8, GL_DEPTH24_STENCIL8);
    add(GL_DEPTH_STENCIL, GL_FLOAT_32_UNSIGNED_INT_24_8_REV, GL_DEPTH32F_STENCIL8);
}

} // namespace

FormatTable BuildFormatTable(GLInterface kind, const GLCaps &caps, bool sizedStorage) {
    FormatTable table;
    const GLenum halfFloat = IsFirstES(kind) ? GL_HALF_FLOAT_OES : GL_HALF_FLOAT;
    for (GLenum format : {GL_ALPHA, GL_LUMINANCE, GL_LUMINANCE_ALPHA}) Add(table, format, GL_UNSIGNED_BYTE, format, 0);
    Add(table, GL_RGB, GL_UNSIGNED_BYTE, GL_RGB, GL_RGB8);
    Add(table, GL_RGB, GL_UNSIGNED_SHORT_5_6_5, GL_RGB, GL_RGB565);
    Add(table, GL_RGBA, GL_UNSIGNED_BYTE, GL_RGBA, GL_RGBA8);
    Add(table, GL_RGBA, GL_UNSIGNED_SHORT_4_4_4_4, GL_RGBA, GL_RGBA4);
    Add(table, GL_RGBA, GL_UNSIGNED_SHORT_5_5_5_1, GL_RGBA, GL_RGB5_A1);
    if (kind == GLInterface::GL) {
        Add(table, GL_BGRA, GL_UNSIGNED_BYTE, GL_RGBA, GL_RGBA8);
        Add(table, GL_BGR, GL_UNSIGNED_BYTE, GL_RGB, GL_RGB8);
    } else {
        AddMobileFormats(table, kind, caps);
    }
    if (caps.OES_texture_float) {
        Add(table, GL_RGBA, GL_FLOAT, GL_RGBA, GL_RGBA32F);
        Add(table, GL_RGB, GL_FLOAT, GL_RGB, GL_RGB32F);
        Add(table, GL_RGBA, halfFloat, GL_RGBA, GL_RGBA16F);
        Add(table, GL_RGB, halfFloat, GL_RGB, GL_RGB16F);
    }
    if (!IsFirstES(kind)) {
        Add(table, GL_RED, GL_FLOAT, GL_R32F, GL_R32F);
        Add(table, GL_RG, GL_FLOAT, GL_RG32F, GL_RG32F);
        Add(table, GL_RED, GL_HALF_FLOAT, GL_R16F, GL_R16F);
        Add(table, GL_RED, GL_UNSIGNED_BYTE, GL_R8, GL_R8);
        AddDepth(table);
    }
    if (caps.OES_texture_stencil8) Add(table, GL_STENCIL_INDEX, GL_UNSIGNED_BYTE, GL_STENCIL_INDEX8, GL_STENCIL_INDEX8);

    for (auto &[key, formats] : table) {
        if (IsFirstES(kind) && !sizedStorage) formats.sized = 0;
        if (!IsFirstES(kind) && formats.sized) formats.internal = formats.sized;
    }
    return table;
}

std::vector<GLenum> CompleteCompressedFormats(std::span<const GLint> listed) {
    std::vector<GLenum> formats;
    for (GLint format : listed) {
        if (format < 1 || format > 0x10000) break;
        formats.push_back(static_cast<GLenum>(format));
    }
    // Drivers list only what suits any picture; the kind with one bit of alpha belongs to the same extension.
    auto has = [&](GLenum format) { return std::find(formats.begin(), formats.end(), format) != formats.end(); };
    if (has(GL_COMPRESSED_RGB_S3TC_DXT1_EXT) && !has(GL_COMPRESSED_RGBA_S3TC_DXT1_EXT))
        formats.push_back(GL_COMPRESSED_RGBA_S3TC_DXT1_EXT);
    return formats;
}

void SetUpFormats(GLInterface kind, const GLCaps &caps) {
    GLint count = 0;
    glGetIntegerv(GL_NUM_COMPRESSED_TEXTURE_FORMATS, &count);
    std::vector<GLint> listed(static_cast<size_t>(std::max(count, 0)));
    if (!listed.empty()) glGetIntegerv(GL_COMPRESSED_TEXTURE_FORMATS, listed.data());
    s_compressedFormats = CompleteCompressedFormats(listed);
    for (GLenum format : s_compressedFormats)
        GLLogInfo(0, "Supported Compress Format 0x%04x(%s)", format, GLEnumName(format));

    image::UseGLESHalfFloat(IsFirstES(kind));
    s_formats = BuildFormatTable(kind, caps, glTexStorage2D || glTexStorage2DEXT || glRenderbufferStorage);
}

void GetInternalFormat(GLenum format, GLenum type, GLenum &internal, GLenum &sized) {
    auto found = s_formats.find({format, type});
    auto pair = found == s_formats.end() ? InternalFormatPair{} : found->second;
    internal = pair.internal;
    sized = pair.sized;
}

bool IsFormatSupported(GLenum format, GLenum type) { return s_formats.contains({format, type}); }

bool IsCompressedFormatSupported(GLenum internal) {
    return std::find(s_compressedFormats.begin(), s_compressedFormats.end(), internal) != s_compressedFormats.end();
}

bool GetFormatOfInternalFormat(GLenum internal, GLenum &format, GLenum &type) {
    auto found = std::find_if(std::begin(kInternalFormats), std::end(kInternalFormats),
                              [&](const InternalFormat &known) { return known.internal == internal; });
    if (found == std::end(kInternalFormats)) return false;
    format = found->format;
    type = found->type;
    return true;
}

} // namespace kivo::gl
