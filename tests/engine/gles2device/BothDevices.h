#pragma once

#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"
#include "tests/engine/gles2device/DeviceFixture.h"

namespace kivo::device {

// Tests that run on both devices, with the same results.
class BothDevices : public DeviceFixture, public testing::WithParamInterface<bool> {
protected:
    using Resource = std::shared_ptr<rm::KVResource>;

    BothDevices() : DeviceFixture(GetParam() ? Drawing::OnRenderThread : Drawing::AtOnce) {}

    // A texture with red and green in the top row, and blue and white in the bottom row.
    static Resource MakePicture() {
        auto surface = std::make_shared<image::Surface>(2, 2, image::PF_A8R8G8B8, 2u);
        const uint32_t pixels[] = {0xffff0000, 0xff00ff00, 0xff0000ff, 0xffffffff};
        std::memcpy(surface->GetData()->GetData(), pixels, sizeof pixels);
        return rm::ResourceManager::Instance().CreateResource(
            rm::TextureDesc{.levels = image::Pyramid::Create(surface, false)});
    }
    static Resource MakeTargetTexture(bool mipmaps = false) {
        return rm::ResourceManager::Instance().CreateResource(rm::TextureDesc{
            .width = 16, .height = 8, .mipmaps = mipmaps, .format = image::PF_A8B8G8R8, .renderable = true});
    }
    static Resource SurfaceOf(const Resource &texture) {
        return rm::ResourceManager::Instance().CreateTextureSurface(texture, 0, 0);
    }
    std::shared_ptr<fx::Effect> MakeTextured(const Resource &texture,
                                             const std::string &color = "texture(picture, uv)") {
        auto effect = CompileFill(color, "uniform sampler2D picture;", "texture picture;",
                                  "SamplerTexture[3] = picture; SS_MinFilter[3] = FilterNearest; "
                                  "SS_MagFilter[3] = FilterNearest; SS_MipFilter[3] = FilterNearest;");
        effect->SetParamData(effect->FindParam("picture"), texture);
        return effect;
    }
    void DrawPicture(const Resource &texture) { DrawQuad(*MakeTextured(texture)); }
};

#define KIVO_ON_BOTH_DEVICES(Suite)                                                                                    \
    INSTANTIATE_TEST_SUITE_P(, Suite, testing::Bool(), [](auto info) { return info.param ? "RenderThread" : "AtOnce"; })

} // namespace kivo::device
