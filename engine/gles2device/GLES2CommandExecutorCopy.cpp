#include "engine/common/log/LogPrint.h"
#include "engine/gl/GLEnumName.h"
#include "engine/gles2device/GLBindings.h"
#include "engine/gles2device/GLES2CommandExecutor.h"
#include "engine/gles2device/GLES2RenderSurface.h"
#include "engine/gles2device/GLES2Texture.h"
#include "engine/gles2device/GLFramebuffer.h"
#include "engine/gles2device/GLThread.h"
#include "engine/kvimage/SurfaceData.h"

// Copies the render target to a texture level or a surface on the GPU, or reads it into main memory.

namespace kivo::device {

using namespace gl;
using common::LogError;

namespace {

// A rectangle in OpenGL's coordinates, where row 0 is at the bottom.
struct Area {
    GLint left, bottom, right, top;
    GLint GetWidth() const { return right - left; }
    GLint GetHeight() const { return top - bottom; }
    bool HasSameSize(const Area &other) const {
        return GetWidth() == other.GetWidth() && GetHeight() == other.GetHeight();
    }
};

// A framebuffer that exists only during a copy, bound for drawing.
class TemporaryFramebuffer {
public:
    TemporaryFramebuffer() {
        glGenFramebuffers(1, &name_);
        BindFramebuffer(GL_DRAW_FRAMEBUFFER, name_);
    }
    ~TemporaryFramebuffer() { glDeleteFramebuffers(1, &name_); }
    TemporaryFramebuffer(const TemporaryFramebuffer &) = delete;
    TemporaryFramebuffer &operator=(const TemporaryFramebuffer &) = delete;

    GLuint GetName() const { return name_; }

private:
    GLuint name_ = 0;
};

// A temporary framebuffer with its own renderbuffer.
class TemporaryPicture : public TemporaryFramebuffer {
public:
    TemporaryPicture(GLenum attachment, GLenum format, GLsizei width, GLsizei height) {
        glGenRenderbuffers(1, &renderbuffer_);
        glBindRenderbuffer(GL_RENDERBUFFER, renderbuffer_);
        glRenderbufferStorage(GL_RENDERBUFFER, format, width, height);
        glFramebufferRenderbuffer(GL_DRAW_FRAMEBUFFER, attachment, GL_RENDERBUFFER, renderbuffer_);
    }
    ~TemporaryPicture() { glDeleteRenderbuffers(1, &renderbuffer_); }

private:
    GLuint renderbuffer_ = 0;
};

void Blit(const Area &from, const Area &to, bool depth) {
    glBlitFramebuffer(from.left, from.bottom, from.right, from.top, to.left, to.bottom, to.right, to.top,
                      depth ? GL_DEPTH_BUFFER_BIT : GL_COLOR_BUFFER_BIT, depth ? GL_NEAREST : GL_LINEAR);
}

// Copies from the framebuffer that is bound for reading.
void CopyToTexture(const Area &from, const Area &to, const GLES2Texture &texture, const TargetCopy &copy) {
    const bool cube = texture.GetTarget() == GL_TEXTURE_CUBE_MAP;
    const bool depth = copy.source == TargetCopy::Depth;
    const TemporaryFramebuffer target;
    glFramebufferTexture2D(GL_DRAW_FRAMEBUFFER, depth ? GL_DEPTH_ATTACHMENT : GL_COLOR_ATTACHMENT0,
                           cube ? GL_TEXTURE_CUBE_MAP_POSITIVE_X + copy.face : GL_TEXTURE_2D, texture.GetName(),
                           GLint(copy.level));
    const GLenum status = glCheckFramebufferStatus(GL_DRAW_FRAMEBUFFER);
    if (status != GL_FRAMEBUFFER_COMPLETE)
        return LogError("DoCopyTargetToTexture: CheckFramebufferStatus failed: 0x%04x(%s)", status, GLEnumName(status));
    Blit(from, to, depth);
    if (!copy.generateMipmaps) return;
    BindTexture(0, texture.GetTarget(), texture.GetName());
    glGenerateMipmap(texture.GetTarget());
}

} // namespace

void GLES2CommandExecutor::CopyTargetToTexture(const TargetCopy &copy, const GLES2Texture &texture) {
    if (!glBlitFramebuffer || !glFramebufferTexture2D)
        return LogError("GLES2Device::DoCopyTargetToTexture Failed! glBlitFramebuffer or glFramebufferTexture2D not "
                        "support");
    const bool depth = copy.source == TargetCopy::Depth;
    const math3d::IntRect &target = states_.GetTarget();
    const bool whole = copy.rect.left == copy.rect.right || copy.rect.top == copy.rect.bottom;
    const math3d::IntRect &rect = whole ? target : copy.rect;
    // Textures also start with the bottom row, so the copy does not flip the image.
    const Area from{rect.left, target.bottom - rect.bottom, rect.right, target.bottom - rect.top};
    Area to{0, 0, GLint(texture.GetLevelWidth(copy.level)), GLint(texture.GetLevelHeight(copy.level))};
    if (copy.topRowFirst) std::swap(to.bottom, to.top);

    AwaitPublishedGLWork();
    BindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
    GLint samples = 0;
    glGetIntegerv(GL_SAMPLES, &samples);
    if (copy.source == TargetCopy::Color1) glReadBuffer(GL_COLOR_ATTACHMENT1);
    states_.SuspendScissor();
    if (samples && !from.HasSameSize(to)) {
        // OpenGL cannot resolve multisampling and scale or flip the image in the same blit. So resolve first.
        const Area plain{0, 0, from.GetWidth(), from.GetHeight()};
        const TemporaryPicture picture(depth ? GL_DEPTH_ATTACHMENT : GL_COLOR_ATTACHMENT0, texture.GetSizedFormat(),
                                       plain.right, plain.top);
        Blit(from, plain, depth);
        BindFramebuffer(GL_READ_FRAMEBUFFER, picture.GetName());
        CopyToTexture(plain, to, texture, copy);
    } else {
        CopyToTexture(from, to, texture, copy);
    }
    BindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
    if (copy.source == TargetCopy::Color1) glReadBuffer(GL_COLOR_ATTACHMENT0);
}

void GLES2CommandExecutor::CopyTargetToSurface(const GLES2RenderSurface &surface) {
    if (const GLES2Texture *texture = surface.GetTexture())
        return CopyTargetToTexture({.level = surface.GetLevel(), .face = surface.GetFace()}, *texture);
    if (!glBlitFramebuffer) return;
    Area from{0, 0, states_.GetTarget().right, states_.GetTarget().bottom};
    const Area to{0, 0, GLint(surface.GetWidth()), GLint(surface.GetHeight())};

    AwaitPublishedGLWork();
    BindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
    GLint samples = 0;
    glGetIntegerv(GL_SAMPLES, &samples);
    states_.SuspendScissor();
    // OpenGL can only scale between images without multisampling, and only such an image can be copied to a surface
    // with any number of samples. So the copy may take up to three steps.
    std::optional<TemporaryPicture> joined, stretched;
    auto passThrough = [&](std::optional<TemporaryPicture> &picture, Area area) {
        picture.emplace(GL_COLOR_ATTACHMENT0, surface.GetSizedFormat(), area.right, area.top);
        Blit(std::exchange(from, area), area, false);
        BindFramebuffer(GL_READ_FRAMEBUFFER, picture->GetName());
    };
    if (samples) passThrough(joined, from);
    if (surface.GetSampleCount() > 1 && !from.HasSameSize(to)) passThrough(stretched, to);
    const TemporaryFramebuffer target;
    glFramebufferRenderbuffer(GL_DRAW_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, surface.GetRenderbuffer());
    Blit(from, to, false);
    BindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
}

bool GLES2CommandExecutor::Read(GLFramebuffer &framebuffer, image::SurfaceData &pixels) {
    AwaitPublishedGLWork();
    if (!framebuffer.Commit()) return false;
    BindFramebuffer(GL_FRAMEBUFFER, framebuffer.GetName());
    const GLenum error = GetErrorOf([&] {
        glPixelStorei(GL_PACK_ALIGNMENT, 4);
        glReadPixels(0, 0, GLsizei(pixels.GetWidth()), GLsizei(pixels.GetHeight()), GL_RGBA, GL_UNSIGNED_BYTE,
                     pixels.GetData());
    });
    BindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
    if (error != GL_NO_ERROR) LogError("Cannot read the render target: 0x%04x(%s)", error, GLEnumName(error));
    return error == GL_NO_ERROR;
}

} // namespace kivo::device
