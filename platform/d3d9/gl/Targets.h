#pragma once

#include "platform/d3d9/Resources.h"
#include "platform/d3d9/gl/Image.h"

namespace platform::d3d9 {

inline const Image::Shape &GetShape(const IDirect3DSurface9 &surface) { return surface.GetImage().shape; }

// The current render targets, in the only framebuffer that draws use.
class Targets {
public:
    const Ref<IDirect3DSurface9> &GetColor(uint32_t index) const { return colors_[index]; }
    const Ref<IDirect3DSurface9> &GetDepth() const { return depth_; }
    void SetColor(uint32_t index, const Ref<IDirect3DSurface9> &surface) { Set(colors_[index], surface); }
    void SetDepth(const Ref<IDirect3DSurface9> &surface) { Set(depth_, surface); }

    // Binds the framebuffer. False if the surfaces cannot be used together. Hot path.
    bool Apply(Context &context) {
        if (!isBound_) Bind(context);
        return isComplete_;
    }
    // Call after another framebuffer was bound.
    void InvalidateBinding() { isBound_ = false; }

private:
    void Set(Ref<IDirect3DSurface9> &target, const Ref<IDirect3DSurface9> &surface);
    void Bind(Context &context);

    bool isBound_ = false, isAttached_ = false, isComplete_ = false;
    std::array<Ref<IDirect3DSurface9>, kTargetCount> colors_;
    Ref<IDirect3DSurface9> depth_;
};

// These copy surfaces. They use framebuffers of their own, and leave them bound. The scissor test must be off. False if
// OpenGL refuses.
bool Copy(Context &context, IDirect3DSurface9 &source, const RECT &from, IDirect3DSurface9 &destination, Size size);
bool CopyToMemory(Context &context, IDirect3DSurface9 &source, IDirect3DSurface9 &destination);
// The surface must not be multisampled. Flips the picture, because everything is drawn upside down.
void CopyToWindow(Context &context, IDirect3DSurface9 &source, Size window);

} // namespace platform::d3d9
