#include "tests/engine/gles2device/DeviceFixture.h"

#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"

namespace kivo::device {
namespace {

class DeviceTest : public DeviceFixture {
protected:
    // Red and green above blue and white.
    static std::shared_ptr<rm::KVResource> MakeTexture() {
        auto surface = std::make_shared<image::Surface>(2, 2, image::PF_A8R8G8B8, 2u);
        const uint32_t pixels[] = {0xffff0000, 0xff00ff00, 0xff0000ff, 0xffffffff};
        std::memcpy(surface->GetData()->GetData(), pixels, sizeof pixels);
        return rm::ResourceManager::Instance().CreateResource(
            rm::TextureDesc{.levels = image::Pyramid::Create(surface, false)});
    }
    std::shared_ptr<fx::Effect> MakeTextured(const std::shared_ptr<rm::KVResource> &texture) {
        auto effect = CompileFill("texture(picture, uv)", "uniform sampler2D picture;", "texture picture;",
                                  "SamplerTexture[3] = picture; SS_MinFilter[3] = FilterNearest; SS_MagFilter[3] = "
                                  "FilterNearest; SS_MipFilter[3] = FilterNone;");
        effect->SetParamData(effect->FindParam("picture"), texture);
        return effect;
    }
};

TEST_F(DeviceTest, AnEffectDrawsATextureIntoTheWindow) {
    auto effect = MakeTextured(MakeTexture());
    EXPECT_EQ(Show([&] { DrawQuad(*effect); }), "rrgg bbww") << Errors();
}

} // namespace
} // namespace kivo::device
