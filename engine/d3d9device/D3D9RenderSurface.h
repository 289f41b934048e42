#pragma once

#include "engine/d3d9device/D3D9.h"
#include "engine/rm/RenderSurfaceImpl.h"

namespace kivo::device {

class D3D9Texture;

class D3D9RenderSurface final : public rm::RenderSurfaceImpl {
public:
    explicit D3D9RenderSurface(d3d::IDirect3DDevice9 &device) : device_(device) {}
    ~D3D9RenderSurface() override;

    // Call instead of Initialize, for a view of a texture level. GetWidth and GetHeight return the size of level 0.
    bool DoInitialize(const D3D9Texture &texture, uint32_t level, uint32_t face);

    const d3d::Ref<d3d::IDirect3DSurface9> &GetNative() const { return native_; }

private:
    bool DoInitialize(rm::ResourceUsage usage, const rm::RenderSurfaceDesc &desc) override;
    void DoRelease() override { native_.reset(); }

    d3d::IDirect3DDevice9 &device_;
    d3d::Ref<d3d::IDirect3DSurface9> native_;
};

} // namespace kivo::device
