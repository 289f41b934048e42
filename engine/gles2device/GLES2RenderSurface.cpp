/*
 * Provides the storage that a render target attaches. DoInitialize finds a sized GL format for the
 * pixel format and then allocates a renderbuffer with it. InitFromTexture allocates nothing and
 * takes size and format from the texture, so renderbuffer_ stays 0. A surface with its own
 * renderbuffer must go through DoRelease before it is destroyed, because the destructor only
 * reports a leak.
 */
#include "engine/gles2device/GLES2RenderSurface.h"

#include "engine/common/log/LogPrint.h"
#include "engine/gl/GLEnumName.h"
#include "engine/gles2device/GLES2Texture.h"
#include "engine/gles2device/GLStorage.h"
#include "engine/gles2device/GLThread.h"

namespace kivo::device {

using namespace gl;

GLES2RenderSurface::~GLES2RenderSurface() {
    if (renderbuffer_) common::LogError("GLES2RenderSurface object %u leaked!", renderbuffer_);
}

bool GLES2RenderSurface::DoInitialize(rm::ResourceUsage, const rm::RenderSurfaceDesc &) {
    if (!glGenRenderbuffers) {
        common::LogError("GL not support glGenRenderBuffers!");
        return false;
    }
    return FindFormat() && CreateStorage();
}

bool GLES2RenderSurface::FindFormat() {
    if (desc_.format.IsCompressed()) {
        common::LogError("Can't init RenderSurface with compress texture format.");
        return false;
    }
    PixelLayout layout;
    if (!GetPixelLayout(desc_.format, layout)) {
        common::LogError("Can't convert format %s to gl format!", desc_.format.ToString().c_str());
        return false;
    }
    // A layout without a sized format can't be allocated, so this fails unless the fallback
    // supplies another layout. It runs before any GL object exists, so there is nothing to undo.
    if (!layout.sized) {
        common::LogError("Don't support Format %s, Type %s", GLEnumName(layout.format), GLEnumName(layout.type));
        if (!FallBackFromD24S8(desc_.format, layout)) return false;
    }
    sizedFormat_ = layout.sized;
    return true;
}

bool GLES2RenderSurface::CreateStorage() {
    if (desc_.samples > 1 && !glRenderbufferStorageMultisample) {
        common::LogWarning("Don't support multisample RenderStorage!");
        // A request for 4 samples then continues with 1 and takes the plain storage call below;
        // desc_ keeps the count that was really used.
        desc_.samples = 1;
    }
    const auto width = GLsizei(desc_.width), height = GLsizei(desc_.height);
    glGenRenderbuffers(1, &renderbuffer_);
    glBindRenderbuffer(GL_RENDERBUFFER, renderbuffer_);
    const GLenum error = GetErrorOf([&] {
        if (desc_.samples > 1)
            glRenderbufferStorageMultisample(GL_RENDERBUFFER, GLsizei(desc_.samples), sizedFormat_, width, height);
        else
            glRenderbufferStorage(GL_RENDERBUFFER, sizedFormat_, width, height);
    });
    PublishGLWork();
    if (error == GL_NO_ERROR) return true;
    common::LogError("RenderbufferStorage failed: 0x%04x(%s)", error, GLEnumName(error));
    // The name was already generated, so it is deleted here and set to 0; otherwise the destructor
    // would report it as leaked.
    DoRelease();
    return false;
}

void GLES2RenderSurface::DoRelease() {
    DeleteGLObject(GLObject::Renderbuffer, renderbuffer_);
    renderbuffer_ = 0;
    texture_ = nullptr;
}

void GLES2RenderSurface::InitFromTexture(GLES2Texture &texture, uint32_t level, uint32_t face) {
    texture_ = &texture;
    level_ = level;
    face_ = face;
    desc_ = {texture.GetLevelWidth(level), texture.GetLevelHeight(level), texture.GetPixelFormat()};
    sizedFormat_ = texture.GetSizedFormat();
}

} // namespace kivo::device
