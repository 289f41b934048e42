#include "tests/engine/gles2device/DeviceFixture.h"

#include "engine/fx/DefineMap.h"
#include "engine/fx/EffectFactory.h"

namespace kivo::device {
namespace {

// Draws red only if the shader gets the define that the source derives, and the define for OpenGL.
constexpr char kSource[] = R"(
#define LIGHTS (BONES + 1)
technique { pass { CullMode = CullNone; VertexShader = "a.vs" vs main; PixelShader = "a.ps" ps main; } })";
constexpr char kVertexShader[] = "in vec2 position; void main() { gl_Position = vec4(position, 0, 1); }";
constexpr char kPixelShader[] =
    "out vec4 result; void main() { result = vec4(LIGHTS == 4 && KIVO_GLSL == 1, 0, 0, 1); }";

class EffectCacheTest : public DeviceFixture {
protected:
    EffectCacheTest() {
        factory_.SetCache(cache_);
        opener_->files = {{"a.fx", kSource}, {"a.vs", kVertexShader}, {"a.ps", kPixelShader}};
        opener_->files["a.fx.json"] = R"({"FOG": {"type": "eitheror", "default": 1}})";
    }
    ~EffectCacheTest() override {
        factory_.Clear();
        factory_.SetCache(nullptr);
        factory_.behavior = 0;
    }

    // Simulates a restart of the client, and then draws with the effect.
    std::string ShowAfterRestart(fx::IApplied *creator) {
        factory_.Clear();
        fx::DefineMap defines = *device.GetDefineMap();
        defines.Set("BONES", 3, true);
        auto effect = factory_.CreateEffect("a.fx", opener_, creator, context_, defines);
        return effect ? Show([&] { DrawQuad(*effect); }) : Errors();
    }

    fx::EffectFactory &factory_ = fx::EffectFactory::Instance();
    std::shared_ptr<fx::test::FakeCache> cache_ = std::make_shared<fx::test::FakeCache>();
    std::shared_ptr<fx::test::FakeOpener> opener_ = std::make_shared<fx::test::FakeOpener>();
    std::shared_ptr<fx::PipelineContext> context_ = std::make_shared<fx::PipelineContext>();
};

TEST_F(EffectCacheTest, CachedEffectsDrawTheSameImage) {
    using namespace fx;
    context_->attributes = {{0, "position"}};
    for (uint32_t behavior : {CacheReadEffect | CacheWriteEffect, CacheReadPipeline | CacheWritePipeline,
                              CacheReadEffect | CacheWriteEffect | CacheReadPipeline | CacheWritePipeline}) {
        SCOPED_TRACE(behavior);
        cache_->Clear();
        factory_.behavior = behavior;
        for (IApplied *creator : std::initializer_list<IApplied *>{&device, &device, nullptr})
            EXPECT_EQ(ShowAfterRestart(creator), "rrrr rrrr") << Errors();
        EXPECT_FALSE(cache_->files.empty());
    }
}

} // namespace
} // namespace kivo::device
