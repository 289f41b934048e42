/*
 * Checks the surfaces of a render target and gathers them as attachments of one GLFramebuffer.
 * Initialize takes the colours first, then depth, then stencil, and stops at the first surface
 * that is refused. AttachDepth and AttachStencil choose the attachment point from the surface's GL
 * format, and all of them end in Attach, which tells renderbuffers from textures. The framebuffer
 * is committed at once only on the GL thread.
 */
#include "engine/gles2device/GLES2RenderTarget.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/RenderThread.h"
#include "engine/gl/GLEnumName.h"
#include "engine/gl/MobileDevices.h"
#include "engine/gles2device/GLES2RenderSurface.h"
#include "engine/gles2device/GLES2Texture.h"
#include "engine/gles2device/GLThread.h"

namespace kivo::device {

using namespace gl;

namespace {

uint32_t GetMaxColors() {
    if (IsFirstES()) return 1;
    GLint attachments = 8, outputs = 8; // supported by every driver; used if this thread has no context
    if (GLContextMgr::GetCurrentContextId()) {
        glGetIntegerv(GL_MAX_COLOR_ATTACHMENTS, &attachments);
        glGetIntegerv(GL_MAX_DRAW_BUFFERS, &outputs);
    }
    // A shader output needs both an attachment and a draw buffer, so the smaller limit counts: 8
    // attachments and 4 draw buffers allow 4 colours.
    return uint32_t(std::min(attachments, outputs));
}

// Returns the GL format of the surface's pixels. If it is unknown, returns 0 and logs an error.
GLenum GetFormat(const GLES2RenderSurface &surface) {
    GLenum format = 0, type = 0;
    const GLenum sized = surface.GetSizedFormat();
    if (!GetFormatOfInternalFormat(sized, format, type))
        common::LogError("Unknown internal format 0x%4x(%s)", sized, GLEnumName(sized));
    return format;
}

bool RefuseFormat(const GLES2RenderSurface &surface, const char *use) {
    const GLenum sized = surface.GetSizedFormat();
    common::LogError("Internal format 0x%4x(%s) can't be used as %s attachment!", sized, GLEnumName(sized), use);
    return false;
}

} // namespace

GLES2RenderTarget::~GLES2RenderTarget() {
    // Delete the framebuffer in a render command, because recorded draws may still use it.
    EnqueueRenderCommand("DeleteObject", [framebuffer = std::move(framebuffer_)] {});
}

bool GLES2RenderTarget::Initialize(std::span<rm::RenderSurfaceImpl *const> colors, rm::RenderSurfaceImpl *depth,
                                   rm::RenderSurfaceImpl *stencil) {
    if (!glGenFramebuffers) {
        common::LogError("Not support glGenFrameBuffers!");
        return false;
    }
    const uint32_t maxColors = GetMaxColors();
    if (colors.size() > maxColors) {
        common::LogError("Init RenderTarget with %u color surfaces, but most available surface count is %u",
                         uint32_t(colors.size()), maxColors);
        return false;
    }
    // The cast is unchecked, so each surface must be a GLES2RenderSurface. Entries of colors must
    // not be null, while depth and stencil may be.
    auto surface = [](rm::RenderSurfaceImpl *impl) { return static_cast<const GLES2RenderSurface *>(impl); };
    for (uint32_t i = 0; i < colors.size(); ++i)
        if (!Attach(GL_COLOR_ATTACHMENT0 + i, *surface(colors[i]), "rendertexture")) return false;
    if (depth && !AttachDepth(*surface(depth))) return false;
    if (stencil && !AttachStencil(*surface(stencil))) return false;
    // On another thread, true means only that the surfaces were accepted; Commit has not run, so
    // its result is not part of the answer.
    return !OnGLThread() || framebuffer_->Commit();
}

bool GLES2RenderTarget::Attach(GLenum point, const GLES2RenderSurface &surface, const char *use) {
    const GLES2Texture *texture = surface.GetTexture();
    if (!texture) {
        // A renderbuffer has neither a texture target nor levels, so both are 0.
        framebuffer_->Attach({point, surface.GetRenderbuffer(), 0, 0});
        return true;
    }
    GLenum target = texture->GetTarget();
    if (target == GL_TEXTURE_CUBE_MAP) {
        // The six face targets are consecutive, so face 3 gives GL_TEXTURE_CUBE_MAP_NEGATIVE_Y.
        target = GL_TEXTURE_CUBE_MAP_POSITIVE_X + surface.GetFace();
    } else if (target != GL_TEXTURE_2D) {
        common::LogError("Texture type %d cannot be used as %s", int(texture->GetTextureType()), use);
        return false;
    }
    framebuffer_->Attach({point, texture->GetName(), target, surface.GetLevel()});
    return true;
}

bool GLES2RenderTarget::AttachDepth(const GLES2RenderSurface &surface) {
    switch (GetFormat(surface)) {
    case 0:
        // GetFormat has already logged the error.
        return false;
    case GL_DEPTH_COMPONENT:
        return Attach(GL_DEPTH_ATTACHMENT, surface, "rendertexture");
    case GL_DEPTH_STENCIL:
        if (!GetGLCaps().OES_packed_depth_stencil) {
            common::LogError("Don't support PackedDepthStencil");
            return false;
        }
        if (!IsFirstES()) return Attach(GL_DEPTH_STENCIL_ATTACHMENT, surface, "rendertexture");
        // Without the combined attachment point, the same surface is attached twice, so depth and
        // stencil still share one storage.
        return Attach(GL_DEPTH_ATTACHMENT, surface, "rendertexture") &&
               Attach(GL_STENCIL_ATTACHMENT, surface, "rendertexture");
    default:
        return RefuseFormat(surface, "depth");
    }
}

// Accepts only stencil-only formats. A packed depth-stencil surface is refused here and has to be
// passed as depth, where AttachDepth attaches its stencil part too.
bool GLES2RenderTarget::AttachStencil(const GLES2RenderSurface &surface) {
    const GLenum format = GetFormat(surface);
    if (!format) return false;
    return format == GL_STENCIL_INDEX ? Attach(GL_STENCIL_ATTACHMENT, surface, "stencil")
                                      : RefuseFormat(surface, "stencil");
}

} // namespace kivo::device
