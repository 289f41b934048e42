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

    // Both are empty, with a line in the log, when the device cannot make it. Devices make no compressed texture
    // without pixels, so such a one waits for its first upload.
    static std::shared_ptr<KivoCocosTexture2D> create(int width, int height, image::PixelFormat format,
                                                      const Options &options);
    static std::shared_ptr<KivoCocosTexture2D> create(const std::shared_ptr<image::Pyramid> &pyramid);

    // Without storage.
    KivoCocosTexture2D(int width, int height, image::PixelFormat pixelFormat);
    // Round a 2D texture of the device.
    explicit KivoCocosTexture2D(std::shared_ptr<rm::KVResource> resource);
    // Shows one of the engine's, which has a texture of the device now and may get another one at any time. Who writes
    // to it does it there.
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
    const image::PixelFormat pixelFormat_; // of what is uploaded, also where the device's texture was converted
};

} // namespace kivo::zidaruz
