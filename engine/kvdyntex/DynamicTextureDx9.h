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
    // Keeps the picture: the provider may have none any more.
    void ReleaseTexture() override;
    // Null until the first frame, and another one when the frames change their size.
    const platform::d3d9::Ref<platform::d3d9::IDirect3DBaseTexture9> &GetTexture() const { return texture_; }

private:
    bool Bind(const std::shared_ptr<IDataProvider> &provider) override;
    bool CreateTexture(Size size);
    platform::d3d9::IDirect3DTexture9 &GetFlat() const {
        return static_cast<platform::d3d9::IDirect3DTexture9 &>(*texture_);
    }

    IDataProviderDX9 *source_ = nullptr;
    platform::d3d9::IDirect3DDevice9 &device_;
    platform::d3d9::Ref<platform::d3d9::IDirect3DBaseTexture9> texture_;
    std::vector<std::byte> released_; // the rows of the texture that was there
    platform::d3d9::D3DFORMAT format_ = platform::d3d9::D3DFMT_UNKNOWN;
    uint64_t shownSerial_ = 0;
};

} // namespace kivo::dyntex
