/*
 * Passes calls on to another texture, so that a derived view need not repeat them. The wrapped
 * texture is held by plain reference and its count is not raised here, so it must outlive the
 * view. GetTextureBase is forwarded too, which means that callers who go through it reach the
 * underlying texture and bypass whatever the view overrides.
 */
#pragma once

#include "engine/render/resource/ITexture.h"

namespace kivo::render {

// Base class for other views of a texture. Functions that a view does not override forward to the texture.
class TextureView : public ITexture {
public:
    TextureSize GetSurfaceSize() const override { return texture_.GetSurfaceSize(); }
    int32_t GetSurfaceMipLevels() const override { return texture_.GetSurfaceMipLevels(); }
    image::PixelFormat GetFormat() const override { return texture_.GetFormat(); }
    int32_t GetBitsPerPixel() const override { return texture_.GetBitsPerPixel(); }
    bool IsPlain() const override { return texture_.IsPlain(); }
    std::shared_ptr<rm::KVResource> GetDeviceTexture() const override { return texture_.GetDeviceTexture(); }
    std::shared_ptr<rm::KVResource> GetAlphaDeviceTexture() const override { return texture_.GetAlphaDeviceTexture(); }
    bool HasAlphaTexture() const override { return texture_.HasAlphaTexture(); }
    TextureBase *GetTextureBase() override { return texture_.GetTextureBase(); }
    void SetFrameMark(int32_t frame) override { texture_.SetFrameMark(frame); }
    void Unlock(int32_t level, int32_t face) override { texture_.Unlock(level, face); }
    void BuildAlphaMask() override { texture_.BuildAlphaMask(); }

protected:
    explicit TextureView(ITexture &texture) : texture_(texture) {}

    ITexture &texture_;
};

} // namespace kivo::render
