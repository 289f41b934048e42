#pragma once

#include "engine/d3d9device/D3D9.h"
#include "engine/rm/TextureImpl.h"

namespace kivo::dyntex {
class DynamicTextureDx9;
}

namespace kivo::device {

// A render target loses its contents if the device is lost. Other textures keep them. Can be created and filled on any
// thread.
class D3D9Texture final : public rm::TextureImpl {
public:
    explicit D3D9Texture(d3d::IDirect3DDevice9 &device) : device_(device) {}
    ~D3D9Texture() override;

    // Call instead of Initialize. The view shows only the largest level of `texture`.
    void InitTopLevelView(const D3D9Texture &texture);

    // Returns the texture for a sampler. For a dynamic texture, this is its current texture, which may be null. Hot
    // path.
    const d3d::Ref<d3d::IDirect3DBaseTexture9> &GetNativeTexture() const;
    bool IsTopLevelView() const { return isView_; }
    // Returns whether its levels are surfaces. This is only the case for plain textures and cube maps.
    bool HasSurfaces() const {
        return GetTextureType() == rm::TextureType::Plain || GetTextureType() == rm::TextureType::Cube;
    }
    // Only valid if HasSurfaces. If the level or face does not exist, logs an error and returns null.
    d3d::Ref<d3d::IDirect3DSurface9> GetSurface(uint32_t level, uint32_t face) const;

private:
    struct Pixels;

    bool DoInitialize(rm::ResourceUsage usage, const rm::TextureDesc &desc) override;
    bool InitFromDynamicTexture(const std::shared_ptr<dyntex::IDynamicTexture> &texture) override;
    void DoRelease() override { native_.reset(); }
    void Update2D(uint32_t level, uint32_t x, uint32_t y, const image::SurfaceData &data, bool) override;
    void Update3D(uint32_t level, uint32_t x, uint32_t y, uint32_t z, const image::VolumeData &data, bool) override;
    void UpdateCube(uint32_t level, uint32_t x, uint32_t y, uint32_t face, const image::SurfaceData &data,
                    bool) override;
    void UpdateArray(uint32_t, uint32_t, uint32_t, uint32_t, const image::SurfaceData &, bool) override {}

    void CreateNative();
    void Init2D(const image::Pyramid &levels);
    void InitCube(const image::Pyramid &levels);
    void Init3D(const image::Pyramid &levels);
    d3d::D3DBOX GetLevelBox(uint32_t level) const;
    // Copies as many pixels as fit into the box. Returns false if it cannot be locked.
    bool Write(uint32_t level, uint32_t face, const d3d::D3DBOX &box, const Pixels &pixels);

    d3d::Ref<d3d::IDirect3DBaseTexture9> native_;
    const dyntex::DynamicTextureDx9 *dynamic_ = nullptr;
    d3d::IDirect3DDevice9 &device_;
    bool isView_ = false;
};

} // namespace kivo::device
