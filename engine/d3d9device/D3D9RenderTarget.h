#pragma once

#include "engine/d3d9device/D3D9.h"
#include "engine/rm/RenderSurfaceImpl.h"

#include <vector>

namespace kivo::device {

// Surfaces that are bound at the same time. Any of them may be null.
struct D3D9Surfaces {
    std::vector<d3d::Ref<d3d::IDirect3DSurface9>> colors;
    d3d::Ref<d3d::IDirect3DSurface9> depthStencil;
};

class D3D9RenderTarget final : public rm::RenderTargetImpl {
public:
    // `slotCount` is the maximum number of color surfaces. Initialize ignores any others.
    explicit D3D9RenderTarget(uint32_t slotCount) { surfaces_.colors.resize(slotCount); }

    bool Initialize(std::span<rm::RenderSurfaceImpl *const> colors, rm::RenderSurfaceImpl *depth,
                    rm::RenderSurfaceImpl *stencil) override;
    const D3D9Surfaces &GetSurfaces() const { return surfaces_; }

private:
    D3D9Surfaces surfaces_;
};

} // namespace kivo::device
