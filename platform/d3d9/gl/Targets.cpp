/*
 * Attaches surfaces to framebuffers, for draws and for copies. `Targets` keeps one framebuffer for
 * draws and attaches again only after a surface has changed. The copies bind each surface for a
 * moment through `CopySide` and blit; `Copy` splits the work into several blits where
 * multisampling demands it. As copies replace the framebuffer binding, `InvalidateBinding` must be
 * called before the next draw.
 */
#include "platform/d3d9/gl/Targets.h"

#include <utility>

namespace platform::d3d9 {
namespace {

// Without a surface, the renderbuffer 0 empties the point, even if a texture was attached there.
void Attach(Context &context, GLenum framebuffer, GLenum point, const IDirect3DSurface9 *surface) {
    if (surface)
        surface->GetImage().Attach(context, framebuffer, point, {surface->level, surface->face});
    else
        glFramebufferRenderbuffer(framebuffer, point, GL_RENDERBUFFER, 0);
}

// One side of a copy, bound for reading or for drawing. Detaches the surface at the end, because an attached surface
// cannot be deleted.
class CopySide {
public:
    CopySide(Context &context, GLenum framebuffer, const IDirect3DSurface9 &surface)
        : context_(context), framebuffer_(framebuffer),
          point_(GetShape(surface).format->IsDepth() ? GL_DEPTH_ATTACHMENT : GL_COLOR_ATTACHMENT0) {
        const bool isRead = framebuffer == GL_READ_FRAMEBUFFER;
        // The first copy framebuffer is for reading, the second for drawing, so both sides can be
        // bound at once.
        glBindFramebuffer(framebuffer, context.copyFramebuffers[!isRead]);
        Attach(context, framebuffer, point_, &surface);
        // With a depth surface there is no color attachment, and a framebuffer that names an empty
        // one can count as incomplete.
        const GLenum color = point_ == GL_COLOR_ATTACHMENT0 ? point_ : GL_NONE;
        isRead ? glReadBuffer(color) : glDrawBuffer(color);
    }
    // Works on the framebuffer that is bound now, so no other may be bound to the same target
    // during the object's life.
    ~CopySide() { Attach(context_, framebuffer_, point_, nullptr); }
    CopySide(const CopySide &) = delete;
    CopySide &operator=(const CopySide &) = delete;

private:
    Context &context_;
    const GLenum framebuffer_, point_;
};

Size GetSize(const RECT &rect) { return {rect.right - rect.left, rect.bottom - rect.top}; }

bool Blit(Context &context, IDirect3DSurface9 &source, const RECT &from, IDirect3DSurface9 &destination, Size size) {
    const CopySide read(context, GL_READ_FRAMEBUFFER, source), drawn(context, GL_DRAW_FRAMEBUFFER, destination);
    const bool isDepth = GetShape(source).format->IsDepth();
    return Succeeds([&] {
        // OpenGL accepts only GL_NEAREST for depth. For color it keeps the pixels exact when
        // nothing is scaled.
        glBlitFramebuffer(from.left, from.top, from.right, from.bottom, 0, 0, size.width, size.height,
                          isDepth ? GL_DEPTH_BUFFER_BIT : GL_COLOR_BUFFER_BIT,
                          isDepth || GetSize(from) == size ? GL_NEAREST : GL_LINEAR);
    });
}

} // namespace

void Targets::Set(Ref<IDirect3DSurface9> &target, const Ref<IDirect3DSurface9> &surface) {
    if (target == surface) return;
    target = surface;
    // `isBound_` is cleared too, because `Apply` looks only at that flag before it calls `Bind`.
    isBound_ = isAttached_ = false;
}

void Targets::Bind(Context &context) {
    glBindFramebuffer(GL_FRAMEBUFFER, context.drawFramebuffer);
    isBound_ = true;
    // After `InvalidateBinding` alone, the attachments are still right and binding was enough.
    if (std::exchange(isAttached_, true)) return;

    // The zeros are GL_NONE and fill gaps. With surfaces at 0 and 2, the list is attachment 0,
    // none, attachment 2, and the count is 3. With no color surface it is a single GL_NONE.
    std::array<GLenum, kTargetCount> outputs{};
    GLsizei count = 1;
    for (uint32_t index = 0; index < kTargetCount; ++index) {
        Attach(context, GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0 + index, colors_[index].get());
        if (!colors_[index]) continue;
        outputs[index] = GL_COLOR_ATTACHMENT0 + index;
        count = GLsizei(index) + 1;
    }
    glDrawBuffers(count, outputs.data());
    glReadBuffer(outputs[0]);
    // Attaching null otherwise removes the stencil of an earlier depth surface.
    const bool isPacked = depth_ && GetShape(*depth_).format->channels == GL_DEPTH_STENCIL;
    Attach(context, GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, depth_.get());
    Attach(context, GL_FRAMEBUFFER, GL_STENCIL_ATTACHMENT, isPacked ? depth_.get() : nullptr);
    // Checked only after a change; `Apply` returns the stored result for later draws.
    isComplete_ = glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
}

bool Copy(Context &context, IDirect3DSurface9 &source, const RECT &from, IDirect3DSurface9 &destination, Size size) {
    const Image::Shape &read = GetShape(source), &drawn = GetShape(destination);
    // When OpenGL resolves or creates samples, it cannot scale or convert in the same step. That is done separately,
    // with an intermediate image that has no samples.
    const bool isAlike = GetSize(from) == size && read.format->internal == drawn.format->internal;
    // Shrinking a surface with 4 samples from 800x600 to 400x300 first resolves it at 800x600,
    // then scales.
    const bool joinsFirst = read.samples && (!isAlike || (drawn.samples && drawn.samples != read.samples));
    if (joinsFirst || (drawn.samples && !isAlike)) {
        // Resolving keeps the source's size and format. If only the destination has samples, the
        // first blit scales and converts, and the second only creates samples. The recursion ends
        // because `plain` has no samples: at most one more intermediate image follows, and that
        // one matches the destination.
        const Size between = joinsFirst ? GetSize(from) : size;
        IDirect3DSurface9 plain(std::make_shared<Image>(Image::Shape{.target = GL_RENDERBUFFER,
                                                                     .width = uint32_t(between.width),
                                                                     .height = uint32_t(between.height),
                                                                     .format = (joinsFirst ? read : drawn).format,
                                                                     .isDrawnTo = true}));
        return Blit(context, source, from, plain, between) &&
               Copy(context, plain, {0, 0, between.width, between.height}, destination, size);
    }
    if (!Blit(context, source, from, destination, size)) return false;
    // A managed texture must keep its current pixels if the device is lost.
    return drawn.isDrawnTo || CopyToMemory(context, destination, destination);
}

bool CopyToMemory(Context &context, IDirect3DSurface9 &source, IDirect3DSurface9 &destination) {
    // The source stays bound for reading while the destination's image reads back. Both may be the
    // same surface, as in `Copy`.
    const CopySide read(context, GL_READ_FRAMEBUFFER, source);
    return Succeeds([&] { destination.GetImage().ReadBack({destination.level, destination.face}); });
}

void CopyToWindow(Context &context, IDirect3DSurface9 &source, Size window) {
    const CopySide read(context, GL_READ_FRAMEBUFFER, source);
    const Size size{int(GetShape(source).width), int(GetShape(source).height)};
    // Framebuffer 0 is the window. Only the drawing side changes, so `read` can still detach its
    // surface at the end.
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT); // the window may have grown, and is undefined where there is no picture
    // The destination's y runs from the window's height down to 0, so the source's row 0 lands at
    // the top.
    glBlitFramebuffer(0, 0, size.width, size.height, 0, window.height, window.width, 0, GL_COLOR_BUFFER_BIT,
                      size == window ? GL_NEAREST : GL_LINEAR);
}

} // namespace platform::d3d9
