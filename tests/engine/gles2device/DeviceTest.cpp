#include "tests/engine/gles2device/BothDevices.h"

#include "engine/gl/GLContextMgr.h"
#include "engine/gles2device/GLES2Caps.h"
#include "engine/gles2device/GLES2Pipeline.h"
#include "engine/gles2device/GLES2SwapChain.h"
#include "engine/gles2device/GLES2Texture.h"
#include "engine/kvdyntex/IDynamicTexture.h"
#include "tests/engine/gles2device/BlockedRenderThread.h"
#include "tests/support/RecordedCommands.h"

#include <thread>

namespace kivo::device {
namespace {

using math3d::Color32;
using rm::ResourceManager;

class DeviceTest : public BothDevices {};
KIVO_ON_BOTH_DEVICES(DeviceTest);

TEST_P(DeviceTest, DrawsATexture) {
    EXPECT_EQ(Show([&] { DrawPicture(MakePicture()); }), "rrgg bbww") << Errors();
}

// Render textures start with the bottom row, as the device's capabilities say.
TEST_P(DeviceTest, DrawsFromARenderTexture) {
    const Resource texture = MakeTargetTexture();
    auto target = ResourceManager::Instance().CreateRenderTarget(SurfaceOf(texture), nullptr, nullptr);
    ASSERT_TRUE(target) << Errors();
    EXPECT_TRUE(device.GetCaps().bottomLeftTargets);
    EXPECT_EQ(Show([&] {
                  device.SetRenderTarget(target);
                  DrawPicture(MakePicture());
                  device.SetRenderTarget(nullptr);
                  DrawPicture(texture);
              }),
              "bbww rrgg")
        << Errors();
}

TEST_P(DeviceTest, CopiesPartsOfATargetToATexture) {
    const Resource texture = MakeTargetTexture(true);
    EXPECT_EQ(Show([&] {
                  DrawPicture(MakePicture());
                  device.CopyTargetToTexture({.rect = {32, 0, 64, 16}, .level = 1}, texture); // the green
                  device.CopyTargetToTexture({.rect = {32, 16, 64, 32}}, texture);            // the white
                  device.SetViewport({0, 0, 32, 32});
                  DrawQuad(*MakeTextured(texture, "textureLod(picture, uv, 1.0)"));
                  device.SetViewport({32, 0, 64, 32});
                  DrawPicture(texture);
              }),
              "ggww ggww")
        << Errors();
    // The scissor rectangle does not affect a copy, and generateMipmaps updates the smaller levels.
    EXPECT_EQ(Show([&] {
                  device.SetScissor({0, 0, 1, 1});
                  device.ApplyRenderState(fx::RS_ScissorTest, 1);
                  device.Clear(ClearColor, Color32(0xffff0000), 1, 0);
                  device.CopyTargetToTexture({.generateMipmaps = true}, texture);
                  device.ApplyRenderState(fx::RS_ScissorTest, 0);
                  DrawQuad(*MakeTextured(texture, "textureLod(picture, uv, 3.0)"));
              }),
              "rrrr rrrr")
        << Errors();
}

TEST_P(DeviceTest, RefusesCopiesBetweenColorAndDepth) {
    auto make = [](image::PixelFormat format) {
        return ResourceManager::Instance().CreateResource(
            rm::TextureDesc{.width = 8, .height = 8, .format = format, .renderable = true});
    };
    const Resource colors = make(image::PF_A8R8G8B8), depths = make(image::PF_D24S8);
    Show([&] {
        EXPECT_TRUE(device.CopyTargetToTexture({}, colors));
        EXPECT_FALSE(device.CopyTargetToTexture({.source = TargetCopy::Depth}, colors));
        EXPECT_FALSE(device.CopyTargetToTexture({}, depths));
        device.SetRenderTarget(ResourceManager::Instance().CreateRenderTarget(SurfaceOf(colors), nullptr, nullptr));
        EXPECT_FALSE(device.CopyTargetToTexture({.source = TargetCopy::Color1}, colors)) << "there is none";
        EXPECT_FALSE(device.CopyTargetToTexture({.source = TargetCopy::Depth}, depths)) << "there is none";
    });
}

TEST_P(DeviceTest, CopiesAMultisampledWindow) {
    device.Uninitialize();
    param.samples = 4;
    Start();
    const Resource texture = MakeTargetTexture();
    EXPECT_EQ(Show([&] {
                  DrawPicture(MakePicture());
                  device.CopyTargetToTexture({.rect = {32, 0, 64, 16}}, texture); // the green
                  DrawPicture(texture);
              }),
              "gggg gggg")
        << Errors();
}

TEST_P(DeviceTest, DrawsToSeveralTexturesAtOnce) {
    const Resource first = MakeTargetTexture(), second = MakeTargetTexture(), copy = MakeTargetTexture();
    auto target =
        ResourceManager::Instance().CreateMultipleRenderTarget({SurfaceOf(first), SurfaceOf(second)}, nullptr, nullptr);
    ASSERT_TRUE(target) << Errors();
    auto both = Compile("", "", "in vec2 position; void main() { gl_Position = vec4(position, 0, 1); }",
                        "layout(location = 0) out vec4 a; layout(location = 1) out vec4 b;"
                        "void main() { a = vec4(1, 0, 0, 1); b = vec4(0, 1, 0, 1); }");
    EXPECT_EQ(Show([&] {
                  device.SetRenderTarget(target);
                  DrawQuad(*both);
                  device.CopyTargetToTexture({.source = TargetCopy::Color1}, copy);
                  device.SetRenderTarget(nullptr);
                  device.SetViewport({0, 0, 32, 32});
                  DrawPicture(first);
                  device.SetViewport({32, 0, 64, 32});
                  DrawPicture(copy);
              }),
              "rrgg rrgg")
        << Errors();
}

TEST_P(DeviceTest, PlaysAVideoOnATexture) {
    struct FakeVideo final : dyntex::IDataProviderPBO {
        void GetTransform(float *) const override {}
        int32_t GetWidth() const override { return 1; }
        int32_t GetHeight() const override { return 1; }
        image::PixelFormat GetPixelFormat() const override { return image::PF_A8R8G8B8; }
        bool HasData() const override { return true; }
        void CopyTo(void *destination, int32_t) override { std::memcpy(destination, &pixel, 4); }
        int32_t GetDataSize() const override { return 4; }
        uint32_t pixel = 0xffff0000;
    };
    auto video = std::make_shared<FakeVideo>();
    const Resource texture = ResourceManager::Instance().CreateDynamicTexture(video);
    ASSERT_TRUE(texture) << Errors();
    for (const char *shown : {"rrrr rrrr", "bbbb bbbb"}) {
        // A frame shows two updates later.
        for (int i = 0; i < 3; ++i)
            EnqueueRenderCommand("Test",
                                 [screen = texture->GetTextureImpl()->GetDynamicTexture()] { screen->Update(); });
        EXPECT_EQ(Show([&] { DrawPicture(texture); }), shown) << Errors();
        video->pixel = 0xff0000ff;
    }

    Resource undrawn = ResourceManager::Instance().CreateDynamicTexture(video);
    const gl::GLuint name = static_cast<GLES2Texture *>(undrawn->GetTextureImpl())->GetName();
    const BlockedRenderThread held;
    undrawn.reset();
    EXPECT_EQ(gl::glIsTexture(name), GetParam()) << "the thread that draws may still upload to it";
}

TEST_P(DeviceTest, DrawsWithAndWithoutIndices) {
    auto white = CompileFill("vec4(1)");
    // Before the quad are vertices that must not be read. With 4 of them the buffer stays in ordinary memory, and
    // with 100 it is on the GPU.
    for (const uint32_t before : {4u, 100u}) {
        std::vector<Vertex> vertices(before, Vertex{9, 9, 9, 9});
        vertices.insert(vertices.end(), std::begin(kQuad), std::end(kQuad));

        auto plain = MakeDraw(vertices);
        plain->baseVertex = int32_t(before);
        plain->primitiveCount = 2;
        EXPECT_EQ(Show([&] { Draw(*white, plain); }), "wwww wwww") << before;

        for (const rm::IndexType type : {rm::IndexType::Bits16, rm::IndexType::Bits32}) {
            auto indexed = std::make_shared<DrawIndiceParam>(*plain);
            const uint32_t wide[] = {9, 9, 1, 3, 0, 2};
            const uint16_t narrow[] = {9, 9, 1, 3, 0, 2};
            indexed->indexBuffer = ResourceManager::Instance().CreateResource(
                type == rm::IndexType::Bits32 ? rm::IndexBufferDesc{type, sizeof wide, wide}
                                              : rm::IndexBufferDesc{type, sizeof narrow, narrow});
            indexed->startIndex = 2;
            EXPECT_EQ(Show([&] { Draw(*white, indexed); }), "wwww wwww") << before;
            // The clone uses the same vertices, but draws only the lower left triangle.
            auto clone = std::static_pointer_cast<DrawIndiceParam>(indexed->Clone());
            clone->primitiveCount = 1;
            EXPECT_EQ(Show([&] {
                          Draw(*white, indexed);
                          device.Clear(ClearColor, Color32(0xff000000), 1, 0);
                          device.Draw(clone, true);
                      }),
                      "w... www.")
                << before;
        }
    }
}

// One stream contains the corners, another the position and color of each instance.
TEST_P(DeviceTest, DrawsInstances) {
    auto effect = Compile("", "",
                          "in vec2 position; in vec4 diffuse; in vec2 texcoord0; out vec4 colour;"
                          "void main() { gl_Position = vec4(position * 0.5 + texcoord0, 0, 1); colour = diffuse; }",
                          "in vec4 colour; out vec4 result; void main() { result = colour; }");
    VertexElements elements;
    elements.Add({Semantic::Position, ComponentType::Float, 2, false, false});
    elements.Add({Semantic::TexCoord0, ComponentType::Float, 2, false, false});
    elements.Add({Semantic::Color0, ComponentType::UByte, 4, true, true});
    StreamAssignment layout(elements);
    layout.MoveElements(1, 2, 1);
    layout.SetInstanceData(1, true);

    const float corners[][2] = {{9, 9}, {-1, 1}, {-1, -1}, {1, 1}, {1, -1}};
    struct Instance {
        float x, y;
        uint32_t color;
    };
    const Instance instances[] = {{-.5f, .5f, device.ConvertColor(0xffff0000)},
                                  {.5f, -.5f, device.ConvertColor(0xff0000ff)}};
    const uint16_t indices[] = {0, 1, 2, 3};

    DrawIndiceParam indexed;
    indexed.format = device.CreateVertexFormat(layout);
    indexed.slots = std::make_shared<BufferSlots>(layout);
    indexed.slots->SetBuffer(0, MakeVertices(corners, sizeof corners));
    indexed.slots->SetBuffer(1, MakeVertices(instances, sizeof instances));
    indexed.indexBuffer =
        ResourceManager::Instance().CreateResource(rm::IndexBufferDesc{rm::IndexType::Bits16, sizeof indices, indices});
    indexed.primitiveType = PrimitiveType::TriangleStrip;
    indexed.primitiveCount = 2;
    indexed.baseVertex = 1;
    auto draw = std::make_shared<DrawIndiceInstanceParam>(indexed);
    draw->instanceCount = 2;
    EXPECT_EQ(Show([&] { Draw(*effect, draw); }), "rr.. ..bb") << Errors();
    // The next draw reads all streams by vertex again.
    EXPECT_EQ(Show([&] { DrawPicture(MakePicture()); }), "rrgg bbww");
}

TEST_P(DeviceTest, SetsUniformsOfEveryType) {
    const struct {
        const char *type, *value, *uniform, *test;
    } cases[] = {
        {"float", "0.5", "float x", "x == 0.5"},
        {"float2", "(1, 2)", "vec2 x", "x == vec2(1, 2)"},
        {"float4", "(1, 2, 3, 4)", "vec4 x", "x == vec4(1, 2, 3, 4)"},
        {"int", "-7", "int x", "x == -7"},
        {"bool", "true", "bool x", "x"},
        // The rows of a matrix are the columns of the matrix in the shader.
        {"matrix4", "(1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16)", "mat4 x", "x[1] == vec4(5, 6, 7, 8)"},
        {"float4", "(1, 2, 3, 4)", "vec4 x[2]", "x[0].w == 4 && x[1] == vec4(0)"}, // the rest is zero
    };
    for (const auto &[type, value, uniform, test] : cases) {
        auto effect = CompileFill(std::string(test) + " ? vec4(0, 1, 0, 1) : vec4(1, 0, 0, 1)",
                                  std::string("uniform ") + uniform + ";", std::string(type) + " x = " + value + ";");
        EXPECT_EQ(Show([&] { DrawQuad(*effect); }), "gggg gggg") << uniform << Errors();
    }
    EXPECT_TRUE(log.Has("Uniform x buffersize greater than fx buffer size."));
}

TEST_P(DeviceTest, DoesNotResendUnchangedValues) {
    auto effect = CompileFill("palette[3] * level", "uniform vec4 palette[8]; uniform float level;",
                              "float4 palette[8]; float level = 1;");
    auto draw = [&] {
        DrawQuad(*effect);
        FlushRenderCommands();
    };
    draw();
    tests::RecordedCommands<&gl::glUniform1fv, &gl::glUniform4fv, &gl::glEnable, &gl::glDisable, &gl::glViewport>
        commands;
    draw();
    EXPECT_THAT(commands.Take(), testing::IsEmpty());
    *effect->GetParamFloatData(effect->FindParam("level")) = 2;
    draw();
    EXPECT_THAT(commands.Take(), testing::ElementsAre(testing::StartsWith("glUniform1fv")));
}

TEST_P(DeviceTest, PipelineExportsItsParameters) {
    auto source = [](const char *text) {
        auto shader = std::make_shared<fx::ShaderSource>();
        shader->text = text;
        shader->entryPoint = "Main";
        return shader;
    };
    fx::PipelineContext context{{{0, "position"}}};
    auto effect = fx::Effect::FromPipeline(device.CompilePipeline(
        source("in vec2 position POSITION; uniform mat4 world; uniform ivec2 unused;"
               "void Main() { gl_Position = world * vec4(position, 0, 1); }"),
        source("uniform vec4 colours[3]; uniform sampler2D picture12; out vec4 result;"
               "void Main() { result = colours[0] + colours[2] + texture(picture12, vec2(0)); }"),
        &context));
    ASSERT_TRUE(effect) << Errors();
    std::vector<std::string> params;
    for (const auto &param : effect->GetParams())
        params.push_back(tests::Call(param->GetName().c_str(), int(param->GetType()), param->GetSize()));
    EXPECT_THAT(params, testing::UnorderedElementsAre("world 2 64", "colours 2 48"));
    const auto &pipeline = static_cast<GLES2Pipeline &>(*effect->GetPass(1, 1)->GetPipeline());
    ASSERT_EQ(pipeline.GetSamplers().size(), 1u);
    EXPECT_EQ(pipeline.GetSamplers()[0].unit, 12u);
}

TEST_P(DeviceTest, LoadsAPipelineFromItsBinary) {
    auto effect = CompileFill("vec4(uv.x < 0.5, uv.x >= 0.5, 0, 1)");
    fx::IPipeline &pipeline = *effect->GetPass(1, 1)->GetPipeline();
    pipeline.SetCheckCode({1, 2, 3});
    uint32_t size = 0;
    auto binary = pipeline.ToBinary(&size);
    if (!binary) GTEST_SKIP() << "This driver gives no binaries.";

    fx::PipelineContext context{{{0, "position"}, {11, "texcoord0"}}};
    auto again = device.LoadPipeline(binary.get(), size, &context);
    ASSERT_TRUE(again) << Errors();
    EXPECT_EQ(again->GetCheckCode(), (fx::CheckCode{1, 2, 3}));
    effect->GetPass(1, 1)->SetPipeline(again);
    EXPECT_EQ(Show([&] { DrawQuad(*effect); }), "rrgg rrgg");

    EXPECT_FALSE(device.LoadPipeline(binary.get(), size - 1, &context));
    EXPECT_FALSE(device.LoadPipeline(binary.get(), 20, &context));
    std::fill(binary.get() + 24, binary.get() + size, 'x');
    EXPECT_FALSE(device.LoadPipeline(binary.get(), size, &context));
}

TEST_P(DeviceTest, DrawsWhatALoaderThreadCreated) {
    Resource texture;
    std::shared_ptr<fx::Effect> effect;
    std::thread([&] {
        auto &chain = static_cast<GLES2SwapChain &>(*device.GetPrimarySwapChain());
        chain.BindContext(0);
        texture = MakePicture();
        effect = MakeTextured(texture);
        chain.ReleaseContext();
    }).join();
    EXPECT_EQ(Show([&] { DrawQuad(*effect); }), "rrgg bbww") << Errors();
}

TEST_P(DeviceTest, ResizesTheWindowBetweenFrames) {
    Show([] {});
    platform::ResizeWindow(param.window, {128, 64});
    device.GetPrimarySwapChain()->Resize(128, 64);
    EXPECT_EQ(Show([&] { DrawPicture(MakePicture()); }), "rrgg bbww");
    platform::ResizeWindow(param.window, {96, 80});
    EXPECT_EQ(Show([&] {
                  param.width = 96;
                  param.height = 80;
                  EXPECT_EQ(device.Reset(param), DeviceState::Ok);
                  DrawPicture(MakePicture());
              }),
              "rrgg bbww");
}

TEST_P(DeviceTest, LogsWhyADrawFails) {
    auto draw = MakeDraw(kQuad);
    device.Draw(draw);
    EXPECT_TRUE(log.Has("GLES can't draw with out setting shader"));

    draw->modelName = "rock";
    auto effect = MakeTextured(nullptr);
    effect->ApplyPass(1, 1, &device);
    device.Draw(draw);
    EXPECT_TRUE(log.Has("Model rock with material null: Texture picture index 3 is not set during rendering!"));

    auto colored =
        Compile("", "", "in vec2 position; in vec4 diffuse; void main() { gl_Position = position.xyxy * diffuse; }",
                "out vec4 result; void main() { result = vec4(1); }");
    Draw(*colored, draw);
    EXPECT_TRUE(log.Has("Model rock with material null doesn't have vertex usage 3"));
    log.Clear();
    Draw(*effect, draw);
    Draw(*colored, draw);
    EXPECT_TRUE(log.Lines().empty()) << "a draw comes back with every frame";

    auto broken = std::make_shared<fx::ShaderSource>();
    broken->fileName = "broken.vs";
    broken->locatedPath = "shader/broken_gl.vs";
    broken->entryPoint = "main";
    broken->text = "nonsense";
    EXPECT_FALSE(device.CompilePipeline(broken, nullptr, nullptr));
    EXPECT_TRUE(log.Has("Compile Vertex Shader Error shader/broken_gl.vs:1"));
    EXPECT_TRUE(log.Has("Failed to compile program. VS broken.vs, PS (null)"));
    broken->text = "void main() { texture(picture, vec2(0)); }"; // some drivers list all overloads of the function
    log.Clear();
    EXPECT_FALSE(device.CompilePipeline(broken, nullptr, nullptr));
    EXPECT_LE(std::ranges::count(log.Lines()[0].text, '\n'), 10);
}

TEST_P(DeviceTest, RecompilesABrokenShaderAfterAReset) {
    auto broken = CompileFill("nonsense");
    for (int reset = 0; reset < 2; ++reset) {
        log.Clear();
        EXPECT_FALSE(broken->ApplyPass(1, 1, &device));
        EXPECT_EQ(log.Has("Compile Pixel Shader Error"), reset == 1);
        device.ResetDevice();
    }
}

TEST_P(DeviceTest, ClearObeysTheColorMaskAndWritesDepth) {
    auto green = CompileFill("vec4(0, 1, 0, 1)", "", "", "RS_ZFunc = CmpLess;");
    auto red = CompileFill("vec4(1, 0, 0, 1)");
    EXPECT_EQ(Show([&] {
                  device.ApplyRenderState(fx::RS_ZWritable, 0);
                  device.ApplyRenderState(fx::RS_ColorWriteMask, 4);
                  device.Clear(ClearColor | ClearDepth, Color32(0xffffffff), 1, 0);
                  device.ApplyRenderState(fx::RS_ColorWriteMask, fx::ColorMaskAll);
                  device.SetViewport({0, 0, 32, 32});
                  DrawQuad(*green);
                  DrawQuad(*red); // fails the depth test, because it is not nearer
              }),
              "ggbb ggbb");
}

TEST_P(DeviceTest, InitializesOnceAndReportsItsState) {
    EXPECT_FALSE(device.Initialize(param));
    EXPECT_EQ(device.GetDeviceState(), DeviceState::Ok);
    auto &chain = static_cast<GLES2SwapChain &>(*device.GetPrimarySwapChain());
    EnqueueRenderCommand("Test", [&] { chain.ReleaseContext(); });
    FlushRenderCommands();
    EXPECT_EQ(device.GetDeviceState(), DeviceState::NeedsReset);
    EXPECT_TRUE(device.SetCurrentSwapChain(device.GetPrimarySwapChain()));
    EnqueueRenderCommand("Test", [&] { chain.BindMainContext(); });
    FlushRenderCommands();
    EXPECT_EQ(device.ResetDevice(), DeviceState::Ok);

    device.Uninitialize();
    EXPECT_EQ(device.GetDeviceState(), DeviceState::Lost);
    SwapChainParam none;
    EXPECT_FALSE(device.Initialize(none));
    Start();
    EXPECT_EQ(Show([&] { DrawPicture(MakePicture()); }), "rrgg bbww") << Errors();
}

TEST_P(DeviceTest, ReportsItsCapabilities) {
    const DeviceCaps &caps = device.GetCaps();
    for (bool has : {caps.nonPowerOfTwoTextures, caps.twoSidedStencil, caps.separateAlphaBlend, caps.bottomLeftTargets,
                     caps.indices32, caps.instancing, caps.lightPrepass, caps.packedDepthStencil, caps.depthTextures,
                     caps.floatTextures, caps.formatSupport[PixelFormat::IdDXT5]})
        EXPECT_TRUE(has);
    for (bool has : {caps.temporaryStageArgument, caps.perStageConstants, caps.borderAddressing, caps.halfPixelOffset,
                     caps.formatSupport[PixelFormat::IdPVRTC_RGB2]})
        EXPECT_FALSE(has);
    EXPECT_GE(caps.maxTextureSize, 2048u);
    EXPECT_EQ(device.GetAdapterInfoList().apiName, "GL");
    EXPECT_FALSE(device.GetAdapterInfoList().GetAdapter(0).description.empty());
}

TEST(DeviceCaps, ShaderModelsFollowTheLanguageVersion) {
    const struct {
        const char *version, *best;
        size_t count;
    } cases[] = {{"1.50", "vs_2_0", 1},
                 {"2.00", "", 0},
                 {"3.30", "vs_4_0", 3},
                 {"4.20", "vs_5_0", 3},
                 {"4.50 - X", "vs_5_0", 4}};
    for (const auto &[version, best, count] : cases) {
        DeviceCaps caps;
        AddShaderModels(caps, version);
        EXPECT_EQ(caps.bestVertexProfile, best) << version;
        EXPECT_EQ(caps.pixelProfiles.size(), count) << version;
    }
}

} // namespace
} // namespace kivo::device
