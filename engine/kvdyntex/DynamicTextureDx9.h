#pragma once

#include "engine/kvdyntex/IDynamicTexture.h"
#include "platform/d3d9/Device.h"

namespace kivo::dyntex {

// A dynamic texture for Direct3D 9. The provider copies each frame to it. Requires an IDataProviderDX9.
class DynamicTextureDx9 final : public IDynamicTexture {
public:
    explicit DynamicTextureDx9(platform::d3d9::IDirect3DDevice9 &device) : device_(device) {}

    void Update() override;
    // Keeps a copy of the image, because the provider may not have it anymore.
    void ReleaseTexture() override;
    // Null before the first frame. Changes when the size of the frames changes.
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
    std::vector<std::byte> released_; // pixels of the released texture
    platform::d3d9::D3DFORMAT format_ = platform::d3d9::D3DFMT_UNKNOWN;
    uint64_t shownSerial_ = 0;
};

} // namespace kivo::dyntex
