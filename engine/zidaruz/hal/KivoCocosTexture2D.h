#pragma once

#include "engine/render/resource/ITexture.h"
#include "engine/rm/ResourceTypes.h"
#include "uikit/hal/Texture2D.h"

namespace kivo::fx {
struct States;
}

namespace kivo::zidaruz {

// A UI texture: a texture of the device, and the sampler states that it is bound with.
class KivoCocosTexture2D final : public cocos2d::hal::Texture2D {
public:
    struct Options {
        rm::ResourceUsage usage = rm::ResourceUsage::Default;
        bool mipmaps = false;
        bool renderable = false;
    };

    // If the device cannot create the texture, both log that and return an empty pointer. Devices cannot create a
    // compressed texture without pixels, so that is done by its first update.
    static std::shared_ptr<KivoCocosTexture2D> create(int width, int height, image::PixelFormat format,
                                                      const Options &options);
    static std::shared_ptr<KivoCocosTexture2D> create(const std::shared_ptr<image::Pyramid> &pyramid);

    // Creates a texture without storage.
    KivoCocosTexture2D(int width, int height, image::PixelFormat pixelFormat);
    // Wraps a 2D texture of the device.
    explicit KivoCocosTexture2D(std::shared_ptr<rm::KVResource> resource);
    // Shows a texture of the engine, which must have a device texture, and may get another one at any time. It cannot
    // be updated through this object.
    explicit KivoCocosTexture2D(render::ITexture &texture);

    // Empty while it has no storage.
    const std::shared_ptr<rm::KVResource> &getResource() const { return resource_; }

    void getSize(int *width, int *height) const override;
    cocos2d::hal::TextureFormat getFormat() const override;
    void update(int level, const void *data) override { updateRegion(level, 0, 0, 0, 0, data); }
    void updateRegion(int level, int x, int y, int width, int height, const void *data) override;
    void generateMipmaps() override {}
    void setSamplerParameters(cocos2d::hal::TextureFilter filter, cocos2d::hal::TextureWrap wrapS,
                              cocos2d::hal::TextureWrap wrapT) override;
    void bind(int stage) override;
    image::PixelFormat getPixelFormat() const override { return pixelFormat_; }

private:
    render::TexturePtr shown_; // null: the resource is this object's own
    std::shared_ptr<rm::KVResource> resource_;
    const std::shared_ptr<fx::States> samplerStates_;
    const int width_;
    const int height_;
    const image::PixelFormat pixelFormat_; // format of the updates, even if the device's texture was converted
};

} // namespace kivo::zidaruz
