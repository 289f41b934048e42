#pragma once

#include "engine/d3d9device/D3D9.h"
#include "engine/rm/TextureImpl.h"

namespace kivo::dyntex {
class DynamicTextureDx9;
}

namespace kivo::device {

// One that is drawn to loses its contents with the device; all others keep them. Any thread may make and fill it.
class D3D9Texture final : public rm::TextureImpl {
public:
    explicit D3D9Texture(d3d::IDirect3DDevice9 &device) : device_(device) {}
    ~D3D9Texture() override;

    // In place of Initialize: the largest level of that texture.
    void InitTopLevelView(const D3D9Texture &texture);

    // What a sampler gets. Of a dynamic texture, what that has now, which may be null. Hot.
    const d3d::Ref<d3d::IDirect3DBaseTexture9> &GetNativeTexture() const;
    bool IsTopLevelView() const { return isView_; }
    // Whether its levels are surfaces: a plain texture's and a cube's are.
    bool HasSurfaces() const {
        return GetTextureType() == rm::TextureType::Plain || GetTextureType() == rm::TextureType::Cube;
    }
    // Of one that has. Null, with an error in the log, for a level or face that there is not.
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
    // As much of the pixels as the box has room for. False when it cannot be locked.
    bool Write(uint32_t level, uint32_t face, const d3d::D3DBOX &box, const Pixels &pixels);

    d3d::Ref<d3d::IDirect3DBaseTexture9> native_;
    const dyntex::DynamicTextureDx9 *dynamic_ = nullptr;
    d3d::IDirect3DDevice9 &device_;
    bool isView_ = false;
};

} // namespace kivo::device
