#pragma once

#include "platform/d3d9/Resources.h"
#include "platform/d3d9/gl/Image.h"

namespace platform::d3d9 {

inline const Image::Shape &GetShape(const IDirect3DSurface9 &surface) { return surface.GetImage().shape; }

// The surfaces that are drawn to, in the one framebuffer that all draws go through.
class Targets {
public:
    const Ref<IDirect3DSurface9> &GetColor(uint32_t index) const { return colors_[index]; }
    const Ref<IDirect3DSurface9> &GetDepth() const { return depth_; }
    void SetColor(uint32_t index, const Ref<IDirect3DSurface9> &surface) { Set(colors_[index], surface); }
    void SetDepth(const Ref<IDirect3DSurface9> &surface) { Set(depth_, surface); }

    // False when the surfaces do not go together. Hot.
    bool Apply(Context &context) {
        if (!isBound_) Bind(context);
        return isComplete_;
    }
    // Another framebuffer has been bound.
    void ForgetBinding() { isBound_ = false; }

private:
    void Set(Ref<IDirect3DSurface9> &place, const Ref<IDirect3DSurface9> &surface);
    void Bind(Context &context);

    bool isBound_ = false, isAttached_ = false, isComplete_ = false;
    std::array<Ref<IDirect3DSurface9>, kTargetCount> colors_;
    Ref<IDirect3DSurface9> depth_;
};

// Copies, through framebuffers of their own which they leave bound. The scissor test must be off. False when OpenGL
// refuses.
bool Copy(Context &context, IDirect3DSurface9 &source, const RECT &from, IDirect3DSurface9 &destination, Size size);
bool CopyToMemory(Context &context, IDirect3DSurface9 &source, IDirect3DSurface9 &destination);
// Of a surface without samples; this one turns the picture upright.
void CopyToWindow(Context &context, IDirect3DSurface9 &source, Size window);

} // namespace platform::d3d9
