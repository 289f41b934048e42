#include "engine/gles2device/GLES2RenderSurface.h"

#include "engine/common/log/LogPrint.h"
#include "engine/gl/GLEnumName.h"
#include "engine/gles2device/GLES2Texture.h"
#include "engine/gles2device/GLStorage.h"
#include "engine/gles2device/GLThread.h"

#include <algorithm>

namespace kivo::device {

using namespace gl;

GLES2RenderSurface::~GLES2RenderSurface() {
    if (renderbuffer_) common::LogError("GLES2RenderSurface object %u leaked!", renderbuffer_);
}

bool GLES2RenderSurface::DoInitialize(rm::ResourceUsage, const rm::RenderSurfaceDesc &desc) {
    if (!glGenRenderbuffers) {
        common::LogError("GL not support glGenRenderBuffers!");
        return false;
    }
    width_ = desc.width;
    height_ = desc.height;
    format_ = desc.format;
    samples_ = std::max(desc.samples, 1u);
    return FindFormat() && CreateStorage();
}

bool GLES2RenderSurface::FindFormat() {
    if (format_.IsCompressed()) {
        common::LogError("Can't init RenderSurface with compress texture format.");
        return false;
    }
    PixelLayout layout;
    if (!GetPixelLayout(format_, layout)) {
        common::LogError("Can't convert format %s to gl format!", format_.ToString().c_str());
        return false;
    }
    if (!layout.sized) {
        common::LogError("Don't support Format %s, Type %s", GLEnumName(layout.format), GLEnumName(layout.type));
        if (!FallBackFromD24S8(format_, layout)) return false;
    }
    sizedFormat_ = layout.sized;
    return true;
}

bool GLES2RenderSurface::CreateStorage() {
    if (samples_ > 1 && !glRenderbufferStorageMultisample) {
        common::LogWarning("Don't support multisample RenderStorage!");
        samples_ = 1;
    }
    const auto width = GLsizei(width_), height = GLsizei(height_);
    glGenRenderbuffers(1, &renderbuffer_);
    glBindRenderbuffer(GL_RENDERBUFFER, renderbuffer_);
    const GLenum error = GetErrorOf([&] {
        if (samples_ > 1)
            glRenderbufferStorageMultisample(GL_RENDERBUFFER, GLsizei(samples_), sizedFormat_, width, height);
        else
            glRenderbufferStorage(GL_RENDERBUFFER, sizedFormat_, width, height);
    });
    PublishGLWork();
    if (error == GL_NO_ERROR) return true;
    common::LogError("RenderbufferStorage failed: 0x%04x(%s)", error, GLEnumName(error));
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
    width_ = texture.GetLevelWidth(level);
    height_ = texture.GetLevelHeight(level);
    format_ = texture.GetPixelFormat();
    sizedFormat_ = texture.GetSizedFormat();
}

} // namespace kivo::device
