#include "engine/gl/MobileDevices.h"

#include "engine/gl/GLContextMgr.h"
#include "engine/gl/GLLog.h"

#include <bit>
#include <cstring>

namespace kivo::gl {

namespace {

void AddMobileDepth(FormatTable &table, const GLCaps &caps) {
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

} // namespace

uint32_t CreateFirstESContext(GLContextParams params) {
    GLLogError("Create GLES30 Device Failed! Try to Create GLES20");
    params.type = GLInterface::GLES2;
    const uint32_t context = GLContextMgr::Instance().CreateMainContext(params);
    if (!context) GLLogError("Create GLES20 Device Failed! ");
    return context;
}

void AddMobileFormats(FormatTable &table, GLInterface kind, const GLCaps &caps) {
    if (caps.APPLE_texture_format_BGRA8888)
        Add(table, GL_BGRA, GL_UNSIGNED_BYTE, GL_RGBA, 0);
    else if (caps.EXT_texture_format_BGRA8888)
        Add(table, GL_BGRA, GL_UNSIGNED_BYTE, GL_BGRA, 0);
    if (caps.NV_bgr) Add(table, GL_BGR, GL_UNSIGNED_BYTE, GL_BGR, 0);
    if (IsFirstES(kind)) AddMobileDepth(table, caps);
}

bool IsTextureSizeSupported(uint32_t width, uint32_t height, uint32_t levelCount) {
    const GLCaps &caps = GetGLCaps();
    const bool isPowerOfTwo = !(width & (width - 1)) && !(height & (height - 1));
    if (isPowerOfTwo || caps.OES_texture_npot || caps.NV_texture_npot_2D_mipmap ||
        (levelCount == 1 && caps.APPLE_texture_2D_limited_npot))
        return true;
    GLLogError("Width %u height %u mip count %u not satisfy npot support level %u", width, height, levelCount,
               caps.NpotLevel());
    return false;
}

bool GathersBlendedDraws(const char *renderer) { return std::strstr(renderer, "Adreno"); }

void BlendedVertices::Add(uint32_t count) {
    constexpr uint32_t most = 10000;
    count_ += count;
    if (count_ <= most) return;
    glFlush();
    count_ = 0;
}

} // namespace kivo::gl
