#pragma once

#include "engine/kvdyntex/IDynamicTexture.h"
#include "platform/d3d9/Device.h"

namespace kivo::dyntex {

// A dynamic texture of Direct3D 9, into which the provider copies each frame. For providers of the kind
// IDataProviderDX9.
class DynamicTextureDx9 final : public IDynamicTexture {
public:
    explicit DynamicTextureDx9(platform::d3d9::IDirect3DDevice9 &device) : device_(device) {}

    void Update() override;
    void ReleaseTexture() override { texture_.reset(); }
    // Null until the first frame, and another one when the frames change their size.
    const platform::d3d9::Ref<platform::d3d9::IDirect3DBaseTexture9> &GetTexture() const { return texture_; }

private:
    bool Bind(const std::shared_ptr<IDataProvider> &provider) override;
    bool CreateTexture(Size size);

    IDataProviderDX9 *source_ = nullptr;
    platform::d3d9::IDirect3DDevice9 &device_;
    platform::d3d9::Ref<platform::d3d9::IDirect3DBaseTexture9> texture_;
    platform::d3d9::D3DFORMAT format_ = platform::d3d9::D3DFMT_UNKNOWN;
    uint64_t shownSerial_ = 0;
};

} // namespace kivo::dyntex
