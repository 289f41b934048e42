#include "engine/gles2device/GLES2DeviceWrapper.h"
#include "engine/zidaruz/hal/KivoCocosRenderer.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/headless/HeadlessDevice.h"
#include "uikit/base/AutoreleasePool.h"
#include "uikit/base/Director.h"
#include "uikit/base/GLView.h"
#include "uikit/render/GLStateCache.h"
#include "uikit/render/ScissorClip.h"
#include "uikit/render/Vertices.h"

#include <gmock/gmock.h>

// Checks the pixels that the UI's render interface draws on a real device.

namespace kivo::zidaruz {
namespace {

using namespace cocos2d;
using tests::Rgb;

constexpr int kWidth = 64, kHeight = 32;
constexpr Color4B kRed{255, 0, 0, 255}, kGreen{0, 255, 0, 255}, kBlue{0, 0, 255, 255}, kClear{0, 0, 0, 0};

// The parameter is true for a render thread.
struct Pixels : testing::TestWithParam<bool> {
    Pixels() {
        device::SwapChainParam param{.window = window.GetHandle(), .depthBits = 24, .stencilBits = 8};
        EXPECT_TRUE(device->Initialize(param));
        device->SetupThreads({});
        KivoCocosRenderer::install();
        renderer = hal::g_currentRenderer;
        Director::getInstance()->setOpenGLView(view);
        view->setFrameSize(kWidth, kHeight);
        view->setDesignResolutionSize(0, 0, ResolutionPolicy::EXACT_FIT);

        vertexShader = renderer->createShader(hal::ShaderStage::VERTEX);
        pixelShader = renderer->createShader(hal::ShaderStage::PIXEL);
        vertexShader->setSource(R"(in vec4 position; in vec4 diffuse; in vec2 texcoord0; out vec4 tint; out vec2 uv;
            void main() { gl_Position = position; tint = diffuse; uv = texcoord0; })");
        Compile("uniform sampler2D picture0;", "texture(picture0, uv) * tint");

        // Red and green in the top row, blue and half-transparent white in the bottom row. The source pixels are freed
        // before anything is drawn.
        texture = renderer->createTexture(2, 2, hal::TextureFormat::A8B8G8R8, false);
        std::vector<Color4B> texels{kRed, kGreen, kBlue, {255, 255, 255, 128}};
        texture->update(0, texels.data());
        texels.assign(4, kClear);
        texture->setSamplerParameters(hal::TextureFilter::NEAREST, {}, {});

        constexpr uint16_t order[] = {0, 1, 2, 3, 2, 1};
        indices = renderer->createIndexBuffer(order, sizeof order);
        vertices = renderer->createVertexBuffer(nullptr, sizeof(V3F_C4B_T2F_Quad));
        slots = renderer->createBufferSlots(hal::VertexLayout::POSITION3_COLOR_TEXCOORD);
        slots->setVertexBuffer(0, vertices);

        const hal::BlendState blend{true, hal::BlendFactor::SRC_ALPHA, hal::BlendFactor::ONE_MINUS_SRC_ALPHA};
        const hal::DepthState depth;
        const hal::RasterState raster;
        renderer->getRenderStates()->setBlendState(&blend);
        renderer->getRenderStates()->setDepthState(&depth);
        renderer->getRenderStates()->setRasterState(&raster);
        log.Clear();
    }
    ~Pixels() override {
        for (const auto &line : log.Lines()) ADD_FAILURE() << line.text;
        Director::getInstance()->purge();
        AutoreleasePool::getCurrent()->drain();
    }

    std::vector<hal::Uniform> Compile(const std::string &declarations, const std::string &color) {
        pixelShader->setSource(declarations +
                               "in vec4 tint; in vec2 uv; out vec4 result; void main() { result = " + color + "; }");
        std::vector<hal::Uniform> uniforms;
        EXPECT_TRUE(renderer->queryShaderConstantInfo(vertexShader, pixelShader, &uniforms));
        return uniforms;
    }
    // Draws the texture over the whole target.
    void DrawQuad(hal::Texture2D &picture, Color4B tint = Color4B::WHITE, bool bottomUp = false) {
        const float top = bottomUp, bottom = !bottomUp;
        const V3F_C4B_T2F_Quad quad{{{-1, 1, 0}, tint, {0, top}},
                                    {{-1, -1, 0}, tint, {0, bottom}},
                                    {{1, 1, 0}, tint, {1, top}},
                                    {{1, -1, 0}, tint, {1, bottom}}};
        vertices->update(0, sizeof quad, &quad);
        vertexShader->use();
        pixelShader->use();
        picture.bind(0);
        renderer->drawIndexedPrimitives(hal::PrimitiveType::TRIANGLES, slots, indices, 0, 2);
    }
    tests::Picture Show(const std::function<void()> &draw) {
        device->BeginRender();
        renderer->clear(hal::CLEAR_COLOR, {0, 0, 0, 1}, 1, 0);
        draw();
        const auto picture = tests::Picture::Request(*device);
        device->EndRender();
        return *picture;
    }

    tests::CapturedLog log;
    tests::HeadlessWindow window{kWidth, kHeight};
    std::unique_ptr<device::KivoDevice> device =
        GetParam() ? std::make_unique<device::GLES2DeviceWrapper>() : std::make_unique<device::GLES2Device>();
    hal::Renderer *renderer = nullptr;
    GLView *view = GLView::createWithRect("test", {});
    std::shared_ptr<hal::Shader> vertexShader, pixelShader;
    std::shared_ptr<hal::Texture2D> texture;
    std::shared_ptr<hal::VertexBuffer> vertices;
    std::shared_ptr<hal::IndexBuffer> indices;
    std::shared_ptr<hal::BufferSlots> slots;
};

TEST_P(Pixels, DrawABlendedQuadInsideAScissor) {
    view->setDesignResolutionSize(kWidth / 2, kHeight / 2, ResolutionPolicy::EXACT_FIT);
    GL::blendFunc(BlendFunc::ALPHA_NON_PREMULTIPLIED); // a new design size resets the blend function
    const tests::Picture picture = Show([&] {
        renderer->clear(hal::CLEAR_COLOR, {0, 0, 0.2f, 1}, 1, 0);
        ScissorClip clip;
        clip.begin({4, 1, 20, 10}); // pixels 8 to 48 across, 10 to 30 down
        DrawQuad(*texture, {255, 128, 255, 255});
        clip.end();
    });
    EXPECT_EQ(picture.At(8, 10), Rgb(0xff0000));
    EXPECT_EQ(picture.At(47, 10), Rgb(0x008000));
    EXPECT_EQ(picture.At(8, 29), Rgb(0x0000ff));
    EXPECT_EQ(picture.At(47, 29), Rgb(0x804099, 1));
    EXPECT_EQ(picture.Count(0x000033), kWidth * kHeight - 40u * 20);
}

TEST_P(Pixels, DrawToATextureAndFromItToTheScreen) {
    const auto canvas = renderer->createRenderTexture(4, 4, hal::TextureFormat::A8R8G8B8, false);
    canvas->setSamplerParameters(hal::TextureFilter::NEAREST, {}, {});
    EXPECT_EQ(canvas->getFormat(), hal::TextureFormat::A8B8G8R8);
    const auto target = renderer->createOffscreenRenderTarget();
    target->setColorTexture(canvas);
    std::vector<Color4B> read;
    const tests::Picture picture = Show([&] {
        renderer->setOffscreenRenderTarget(target);
        renderer->clear(hal::CLEAR_COLOR, {}, 1, 0);
        ScissorClip clip;
        clip.begin({0, 1, 3, 3});
        DrawQuad(*texture);
        clip.end();
        renderer->setOffscreenRenderTarget(nullptr);
        read = renderer->readPixels(target);
        DrawQuad(*canvas, Color4B::WHITE, renderer->areRenderTexturesBottomUp());
    });
    const Color4B half{128, 128, 128, 128};
    EXPECT_EQ(read, (std::vector{kRed, kRed, kGreen, kClear, kRed, kRed, kGreen, kClear, //
                                 kBlue, kBlue, half, kClear, kClear, kClear, kClear, kClear}));
    EXPECT_EQ(picture.Letters(4, 4), "rrg. rrg. bb?. ....");
    EXPECT_EQ(renderer->readPixels(target), read); // also works between frames
}

TEST_P(Pixels, DisjointClipsHideEverything) {
    const tests::Picture picture = Show([&] {
        ScissorClip outer, inner;
        outer.begin({0, 16, 32, 16});
        inner.begin({40, 0, 10, 10});
        DrawQuad(*texture);
        inner.end();
        DrawQuad(*texture, {128, 0, 0, 255});
        outer.end();
    });
    EXPECT_EQ(picture.Count(0x800000), 32u * 16);
    EXPECT_EQ(picture.Count(0), kWidth * kHeight - 32u * 16);
}

TEST_P(Pixels, OneBufferCanBeRewrittenBetweenDraws) {
    Compile("", "tint");
    const auto flat = renderer->createVertexBuffer(nullptr, 5 * sizeof(V2F_C4B_T2F));
    slots = renderer->createBufferSlots(hal::VertexLayout::POSITION2_COLOR_TEXCOORD);
    slots->setVertexBuffer(0, flat);
    vertexShader->use();
    pixelShader->use();
    for (int frame = 0; frame < 3; ++frame) {
        const tests::Picture picture = Show([&] {
            for (int column = 0; column < 8; ++column) {
                const float left = float(column) / 4 - 1, right = left + 0.25f;
                const Color4B c = std::array{kRed, kGreen, kBlue}[size_t(column) % 3];
                const V2F_C4B_T2F strip[] = {{}, {{left, 1}, c}, {{left, -1}, c}, {{right, 1}, c}, {{right, -1}, c}};
                flat->update(0, sizeof strip, strip);
                renderer->drawPrimitives(hal::PrimitiveType::TRIANGLE_STRIP, slots, 1, 2);
            }
        });
        EXPECT_EQ(picture.Letters(8, 1), "rgbrgbrg");
    }
}

TEST_P(Pixels, ConstantsAreListedAndKeepTheirSize) {
    using enum hal::ConstantType;
    pixelShader->setDefine("ON", "1");
    pixelShader->setDefine("OFF", "true");
    const auto uniforms =
        Compile("uniform vec3 colour; uniform mat4 m; uniform mat2 small; uniform int n; uniform float f;"
                "uniform bool flag;",
                "vec4(colour * ON + OFF, 1) + vec4(m[0][0] + small[0][0] + n + f + float(flag))");
    std::map<std::string, hal::ConstantType> types;
    for (const hal::Uniform &uniform : uniforms) types[uniform.name] = uniform.type;
    EXPECT_EQ(
        types,
        (std::map<std::string, hal::ConstantType>{
            {"colour", FLOAT3}, {"m", FLOAT4X4}, {"small", FLOAT2X2}, {"n", INT}, {"f", FLOAT}, {"flag", OTHER}}));

    const hal::Uniform color = *std::ranges::find(uniforms, "colour", &hal::Uniform::name), stale{"gone", 1, FLOAT, 99};
    const float tooMany[] = {0, 1, 0, 1, 1, 1, 1, 1}, tooFew[] = {1, /* not given: */ 0, 1};
    renderer->setShaderConstant(vertexShader, pixelShader, &color, tooMany, sizeof tooMany);
    renderer->setShaderConstant(vertexShader, pixelShader, &stale, tooMany, sizeof tooMany);
    EXPECT_EQ(Show([&] { DrawQuad(*texture); }).Letters(1, 1), "g");
    renderer->setShaderConstant(vertexShader, pixelShader, &color, tooFew, sizeof(float));
    EXPECT_EQ(Show([&] { DrawQuad(*texture); }).Letters(1, 1), "y");
}

INSTANTIATE_TEST_SUITE_P(OpenGL, Pixels, testing::Bool());

} // namespace
} // namespace kivo::zidaruz
