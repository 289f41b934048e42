/*
 * Answers queries about mip levels and device textures from the top level, so that a caller who
 * asked for one level does not notice generated ones.
 */
#include "engine/render/resource/TopLevelTexture.h"

#include "engine/render/resource/TextureBase.h"

namespace kivo::render {

TopLevelTexture::TopLevelTexture(TextureBase &texture) : TextureView(texture), base_(texture) {}

int32_t TopLevelTexture::GetSurfaceMipLevels() const {
    return base_.HasGeneratedLevels() ? 1 : base_.GetSurfaceMipLevels();
}

std::shared_ptr<rm::KVResource> TopLevelTexture::GetDeviceTexture() const { return base_.GetTopLevel(); }

std::shared_ptr<rm::KVResource> TopLevelTexture::GetAlphaDeviceTexture() const { return base_.GetAlphaTopLevel(); }

ITexture &TopLevelTexture::WithAllLevels() {
    // base_ is const, so the texture to be changed comes from GetTextureBase. The caller gets that
    // texture, not this view.
    TextureBase &base = *GetTextureBase();
    base.RequestAllLevels();
    base.AddLevels();
    return base;
}

} // namespace kivo::render
