/*
 * Collects what differs on OpenGL ES: basic capabilities, shader dialects, texture formats, size
 * limits and a workaround for blended draws. The format table starts with common formats, adds
 * those of the extensions or of version 3, and is then adjusted as a whole for the kind of OpenGL
 * ES.
 */
#include "engine/gl/MobileDevices.h"

#include "engine/gl/DriverProbes.h"
#include "engine/gl/GLContextMgr.h"
#include "engine/gl/GLLog.h"

#include <cstring>

namespace kivo::gl {

namespace {

constexpr Dialect kLanguageOfES2{"#version 100\n", "attribute", "varying", "varying", "", "gl_FragColor"};
// This language has no gl_FragColor, so the fragment shader declares its own output. What was
// "varying" becomes "out" in the vertex shader and "in" in the fragment shader.
constexpr Dialect kLanguageOfES3{"#version 300 es\n", "in", "out", "in", "out mediump vec4 gFragColor;\n",
                                 "gFragColor"};

void AddDepthOfExtensions(FormatTable &table, const GLCaps &caps) {
    // A sized format of 0 means that the entry has none.
    auto ifStorage = [&](GLenum sized) { return caps.EXT_texture_storage ? sized : 0; };
    if (caps.OES_depth_texture) {
        Add(table, GL_DEPTH_COMPONENT, GL_UNSIGNED_SHORT, GL_DEPTH_COMPONENT, ifStorage(GL_DEPTH_COMPONENT16));
        Add(table, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT, GL_DEPTH_COMPONENT, ifStorage(GL_DEPTH_COMPONENT32));
    }
    if (caps.OES_packed_depth_stencil)
        Add(table, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8, GL_DEPTH_STENCIL, GL_DEPTH24_STENCIL8);
    if (caps.OES_depth24)
        Add(table, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT_24_8, GL_DEPTH_COMPONENT, GL_DEPTH_COMPONENT24);
    if (caps.OES_depth32) Add(table, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT, GL_DEPTH_COMPONENT, GL_DEPTH_COMPONENT32);
}

// `halfFloat` is a parameter because the OES extension and OpenGL ES 3 use different constants for
// the same type.
void AddFloats(FormatTable &table, GLenum halfFloat) {
    Add(table, GL_RGBA, GL_FLOAT, GL_RGBA, GL_RGBA32F);
    Add(table, GL_RGB, GL_FLOAT, GL_RGB, GL_RGB32F);
    Add(table, GL_RGBA, halfFloat, GL_RGBA, GL_RGBA16F);
    Add(table, GL_RGB, halfFloat, GL_RGB, GL_RGB16F);
}

void AddFormatsOfES3(FormatTable &table) {
    auto add = [&](GLenum format, GLenum type, GLenum internal) { Add(table, format, type, internal, internal); };
    add(GL_RED, GL_FLOAT, GL_R32F);
    add(GL_RG, GL_FLOAT, GL_RG32F);
    add(GL_RED, GL_HALF_FLOAT, GL_R16F);
    add(GL_RED, GL_UNSIGNED_BYTE, GL_R8);
    add(GL_DEPTH_COMPONENT, GL_UNSIGNED_SHORT, GL_DEPTH_COMPONENT16);
    add(GL_DEPTH_COMPONENT, GL_UNSIGNED_INT, GL_DEPTH_COMPONENT32);
    add(GL_DEPTH_COMPONENT, GL_UNSIGNED_INT_24_8, GL_DEPTH_COMPONENT24);
    add(GL_DEPTH_COMPONENT, GL_FLOAT, GL_DEPTH_COMPONENT32F);
    add(GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8, GL_DEPTH24_STENCIL8);
    add(GL_DEPTH_STENCIL, GL_FLOAT_32_UNSIGNED_INT_24_8_REV, GL_DEPTH32F_STENCIL8);
}

} // namespace

GLCaps GetMobileCaps(GLInterface kind) {
    switch (kind) {
    case GLInterface::GLES2:
        // Limited support gives NpotLevel 1: other sizes work only without mipmaps and repeat.
        // GLES3 below gets level 3.
        return {.OES_texture_cube_map = true, .OES_stencil8 = true, .APPLE_texture_2D_limited_npot = true};
    case GLInterface::GLES3:
        return {.OES_texture_cube_map = true,
                .OES_depth24 = true,
                .OES_depth32 = true,
                .OES_stencil8 = true,
                .OES_texture_float = true,
                .OES_texture_npot = true,
                .OES_depth_texture = true,
                .OES_packed_depth_stencil = true,
                .EXT_blend_minmax = true};
    default:
        return {};
    }
}

const Dialect *GetMobileDialect(GLInterface kind, bool isNewer) {
    // `isNewer` only matters for GLES3; GLES2 gets the old language either way.
    if (kind == GLInterface::GLES3 && isNewer) return &kLanguageOfES3;
    return kind == GLInterface::GLES2 || kind == GLInterface::GLES3 ? &kLanguageOfES2 : nullptr;
}

uint32_t CreateFirstESContext(GLContextParams params) {
    GLLogError("Create GLES30 Device Failed! Try to Create GLES20");
    // `params` is a copy, so the caller's request keeps its type.
    params.type = GLInterface::GLES2;
    const uint32_t context = GLContextMgr::Instance().CreateMainContext(params);
    if (!context) GLLogError("Create GLES20 Device Failed! ");
    return context;
}

FormatTable BuildMobileFormatTable(GLInterface kind, const GLCaps &caps, bool sizedStorage) {
    FormatTable table;
    for (GLenum format : {GL_ALPHA, GL_LUMINANCE, GL_LUMINANCE_ALPHA}) Add(table, format, GL_UNSIGNED_BYTE, format, 0);
    Add(table, GL_RGB, GL_UNSIGNED_BYTE, GL_RGB, GL_RGB8);
    Add(table, GL_RGB, GL_UNSIGNED_SHORT_5_6_5, GL_RGB, GL_RGB565);
    Add(table, GL_RGBA, GL_UNSIGNED_BYTE, GL_RGBA, GL_RGBA8);
    Add(table, GL_RGBA, GL_UNSIGNED_SHORT_4_4_4_4, GL_RGBA, GL_RGBA4);
    Add(table, GL_RGBA, GL_UNSIGNED_SHORT_5_5_5_1, GL_RGBA, GL_RGB5_A1);
    // The two extensions expect different internal formats for BGRA data: GL_RGBA for APPLE,
    // GL_BGRA for EXT. If both are present, APPLE wins.
    if (caps.APPLE_texture_format_BGRA8888)
        Add(table, GL_BGRA, GL_UNSIGNED_BYTE, GL_RGBA, 0);
    else if (caps.EXT_texture_format_BGRA8888)
        Add(table, GL_BGRA, GL_UNSIGNED_BYTE, GL_BGRA, 0);
    if (caps.NV_bgr) Add(table, GL_BGR, GL_UNSIGNED_BYTE, GL_BGR, 0);
    if (caps.OES_texture_float) AddFloats(table, IsFirstES(kind) ? GL_HALF_FLOAT_OES : GL_HALF_FLOAT);
    if (IsFirstES(kind))
        AddDepthOfExtensions(table, caps);
    else
        AddFormatsOfES3(table);
    if (caps.OES_texture_stencil8) Add(table, GL_STENCIL_INDEX, GL_UNSIGNED_BYTE, GL_STENCIL_INDEX8, GL_STENCIL_INDEX8);

    for (auto &[key, formats] : table) {
        // OpenGL ES 2 wants the internal format to equal the format, so `internal` stays unsized
        // there. Version 3 prefers the sized one: GL_RGBA with bytes changes from GL_RGBA to
        // GL_RGBA8. Entries without a sized format, such as GL_ALPHA, stay as they are.
        if (IsFirstES(kind) && !sizedStorage) formats.sized = 0;
        if (!IsFirstES(kind) && formats.sized) formats.internal = formats.sized;
    }
    return table;
}

bool IsTextureSizeSupported(uint32_t width, uint32_t height, uint32_t levelCount) {
    const GLCaps &caps = GetGLCaps();
    // A power of two shares no bit with its predecessor: 256 & 255 is 0, but 100 & 99 is 96. Zero
    // also passes this test.
    const bool isPowerOfTwo = !(width & (width - 1)) && !(height & (height - 1));
    // With limited support, 100 x 100 passes with one level but fails with two. The wrap mode is
    // not known here, so the caller must avoid repeat.
    if (isPowerOfTwo || caps.OES_texture_npot || caps.NV_texture_npot_2D_mipmap ||
        (levelCount == 1 && caps.APPLE_texture_2D_limited_npot))
        return true;
    GLLogError("Width %u height %u mip count %u not satisfy npot support level %u", width, height, levelCount,
               caps.NpotLevel());
    return false;
}

// The search is case-sensitive, and `renderer` must not be null.
bool GathersBlendedDraws(const char *renderer) { return std::strstr(renderer, "Adreno"); }

void BlendedVertices::Add(uint32_t count) {
    constexpr uint32_t most = 10000;
    // Draws of 6000 and 4000 vertices reach exactly 10000 and do not flush; one more vertex does.
    // The count then restarts at 0, because the flush also covers the draw that crossed the limit.
    count_ += count;
    if (count_ <= most) return;
    glFlush();
    count_ = 0;
}

} // namespace kivo::gl
