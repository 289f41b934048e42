/*
 * Drives the UI's render interface on top of a device that records what it receives, then compares
 * the records with expected values. Objects made through the renderer are bound or changed, a draw
 * of one triangle sends the pending state, and the test reads the recorded draw, the texture
 * writes or the log. A pair of shaders has to go through queryShaderConstantInfo before a draw can
 * use its pipeline. The renderer is reached through a global pointer, and the fixture installs it
 * again for each test.
 */
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/common/module/IModule.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "engine/rm/KVResource.h"
#include "engine/zidaruz/Module.h"
#include "engine/zidaruz/hal/KivoCocosBuffers.h"
#include "engine/zidaruz/hal/KivoCocosRenderer.h"
#include "engine/zidaruz/hal/KivoCocosTexture2D.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/ResourceFolder.h"
#include "tests/support/device/RecordingDevice.h"
#include "tests/support/device/RecordingResources.h"

#include <gmock/gmock.h>

// Checks the device calls that the UI's render interface makes.

namespace kivo::zidaruz {
namespace {

using namespace image;
using hal::TextureFormat;
using testing::ElementsAre;

struct DeviceCalls : testing::Test {
    static hal::Renderer &Install() {
        KivoCocosRenderer::install();
        return *hal::g_currentRenderer;
    }
    // Returns a reference into the device's list, so read or copy what you need before the next
    // draw or before the list is cleared. The renderer must have passed the draw on, or the list
    // could be empty.
    const tests::RecordingDevice::DrawCall &Draw() {
        renderer.drawPrimitives(hal::PrimitiveType::TRIANGLES, slots, 0, 1);
        return device.draws.back();
    }
    // Returns null as long as the texture has no resource, as with compressed textures before
    // their first upload. The casts hold only because the recording device created the objects.
    static tests::RecordingTexture *Stored(const std::shared_ptr<hal::Texture2D> &texture) {
        const auto &resource = static_cast<KivoCocosTexture2D &>(*texture).getResource();
        return resource ? static_cast<tests::RecordingTexture *>(resource->GetTextureImpl()) : nullptr;
    }
    std::shared_ptr<hal::Shader> MakeShader(hal::ShaderStage stage, const std::string &name) {
        auto shader = renderer.createShader(stage);
        shader->setName(name);
        return shader;
    }
    // Compiles the two shaders, and draws with them.
    std::shared_ptr<fx::IPipeline> DrawWith(const std::shared_ptr<hal::Shader> &vertex,
                                            const std::shared_ptr<hal::Shader> &pixel) {
        std::vector<hal::Uniform> uniforms;
        renderer.queryShaderConstantInfo(vertex, pixel, &uniforms);
        vertex->use();
        pixel->use();
        const auto pipeline = Draw().pipeline;
        // The recorded draw and the device both hold the pipeline. Dropping them leaves the
        // renderer as its only owner besides the caller, which the tests with weak pointers rely
        // on.
        device.draws.clear();
        device.SetPipeline(nullptr);
        return pipeline;
    }
    // The recorded name joins the names of both shaders with a space, such as "v p". A pixel
    // shader with an empty name therefore leaves a space at the end.
    static std::string NameOf(const std::shared_ptr<fx::IPipeline> &pipeline) {
        return pipeline ? static_cast<tests::RecordingPipeline &>(*pipeline).name : "none";
    }

    tests::CapturedLog log;
    tests::RecordingDevice device;
    // Members are initialized in the order of their declaration, so the log and the device exist
    // before the renderer is installed, and the renderer exists before it creates the slots.
    hal::Renderer &renderer = Install();
    std::shared_ptr<hal::BufferSlots> slots = renderer.createBufferSlots(hal::VertexLayout(7));
};

TEST_F(DeviceCalls, ConvertsRectanglesAndClears) {
    renderer.setViewport(10, 20, 300, 200);
    renderer.setScissor(1, 2, 3, 4);
    renderer.clear(hal::CLEAR_COLOR | hal::CLEAR_STENCIL, {1, 0.5f, 0, 0.25f}, 1, 3);
    // The flags for colour and stencil add up to 5. The colour is sent as alpha, red, green, blue
    // with rounded parts: 0.25 * 255 = 63.75 becomes 40, and 0.5 becomes 80.
    EXPECT_EQ(device.calls.back(), "Clear 5 40ff8000 1 3");
    // The interface takes a position and a size, but the device takes edges: 10 + 300 = 310 and 20
    // + 200 = 220. The scissor is converted likewise, while the renderer's own getter returns the
    // size again.
    EXPECT_EQ(Draw().viewport, (device::Viewport{10, 20, 310, 220, 0, 1}));
    EXPECT_EQ(device.GetScissor(), (math3d::IntRect{1, 2, 4, 6}));
    EXPECT_EQ(renderer.getScissor(), (hal::PixelRect{1, 2, 3, 4}));
    EXPECT_FALSE(renderer.isTextureFormatSupported(TextureFormat(99)));
}

TEST_F(DeviceCalls, TranslatesAllStateCodes) {
    hal::RenderStates &states = *renderer.getRenderStates();
    std::vector<uint32_t> compares, operations, factors, equations;
    for (int code = -1; code <= 14; ++code) {
        states.depth.depthFunc = hal::CompareFunction(code);
        states.stencil.passOp = hal::StencilOperation(code);
        states.blend = {true, hal::BlendFactor(code), hal::BlendFactor::ONE, hal::BlendOperation(code)};
        // With null, the setters send the values that were just written into the fields of the
        // states object.
        states.setDepthState(nullptr);
        states.setStencilState(nullptr);
        states.setBlendState(nullptr);
        const auto &sent = Draw().renderStates;
        // Each list ends at its own code, so the later codes, which go through all three states,
        // are not compared here.
        if (code <= 8) compares.push_back(sent[fx::RS_ZFunc]), operations.push_back(sent[fx::RS_BackStencilPassOp]);
        if (code <= 5) equations.push_back(sent[fx::RS_BlendOp]);
        factors.push_back(sent[fx::RS_BlendSrcFactor]);
    }
    // The first entry belongs to code -1, so code 2 is the fourth entry and becomes 4. Codes -1
    // and 8 lie outside the range and both become 6.
    EXPECT_THAT(compares, ElementsAre(6, 7, 2, 4, 0, 3, 5, 1, 6, 6));
    EXPECT_THAT(operations, ElementsAre(0, 0, 1, 2, 3, 5, 7, 4, 6, 0));
    EXPECT_THAT(factors, ElementsAre(0, 0, 0, 1, 2, 3, 6, 7, 8, 9, 4, 5, 14, 10, 11, 0));
    // Codes 0 to 4 keep their number, while -1 and 5 fall back to 0.
    EXPECT_THAT(equations, ElementsAre(0, 0, 1, 2, 3, 4, 0));
}

TEST_F(DeviceCalls, SetsAllRenderStates) {
    using enum hal::StencilOperation;
    constexpr uint32_t _ = 99; // not changed
    // Fills all states with the marker first, so that a state which the setters leave alone can be
    // told from one they set.
    for (uint32_t id = 0; id < fx::kRenderStateCount; ++id) device.ApplyRenderState(id, _);
    const hal::DepthState depth{true, false, hal::CompareFunction::GREATER};
    const hal::StencilState stencil{true, hal::CompareFunction::EQUAL, REPLACE, INCR, INVERT, 20, 30, 40};
    const hal::BlendState blend{true, hal::BlendFactor::SRC_ALPHA, hal::BlendFactor::DST_ALPHA,
                                hal::BlendOperation::MAX};
    hal::RasterState raster{2, 5, false, true};
    hal::RenderStates &states = *renderer.getRenderStates();
    states.setDepthState(&depth);
    states.setStencilState(&stencil);
    states.setBlendState(&blend);
    states.setRasterState(&raster);
    // The run 40, 20, 30, 1, 7, 2, 3, 4 appears twice, because the one stencil state is sent for
    // the front and the back faces.
    EXPECT_THAT(Draw().renderStates, ElementsAre(1, 3, 0, _, _, 40, 20, 30, 1, 7, 2, 3, 4, 40, 20, 30, 1, 7, 2, 3, 4, 1,
                                                 _, 6, 8, 4, 0, _, _, _, 1, _, _, 1, _));
    EXPECT_EQ(states.stencil, stencil);
    raster.cullMode = 2;
    states.setRasterState(&raster);
    EXPECT_EQ(Draw().renderStates[fx::RS_CullMode], fx::CullNone);
}

TEST_F(DeviceCalls, ReplacesUnsupportedByteOrders) {
    auto formatOf = [&](TextureFormat asked) { return renderer.createTexture(4, 4, asked, false)->getFormat(); };
    EXPECT_EQ(formatOf(TextureFormat::A8R8G8B8), TextureFormat::A8R8G8B8);
    device.unsupportedFormats = {PF_A8R8G8B8};
    // The two byte orders replace each other, and the texture reports the order it really got, so
    // callers can arrange their pixels accordingly.
    EXPECT_EQ(formatOf(TextureFormat::A8R8G8B8), TextureFormat::A8B8G8R8);
    device.unsupportedFormats = {PF_A8B8G8R8, PF_A8};
    EXPECT_EQ(formatOf(TextureFormat::A8B8G8R8), TextureFormat::A8R8G8B8);
    // A8 is unsupported at this point too, but the texture still reports the format that was asked
    // for.
    EXPECT_EQ(formatOf(TextureFormat::A8), TextureFormat::A8);

    // A negative or huge size and a creation that the device refuses all give a null pointer, so
    // callers have to check the result.
    EXPECT_FALSE(renderer.createTexture(-4, 4, TextureFormat::A8, false));
    EXPECT_FALSE(renderer.createRenderTexture(4, 1 << 20, TextureFormat::A8R8G8B8, false));
    device.failingCreation = 1;
    EXPECT_FALSE(renderer.createTextureWithPixelFormat(4, 4, PF_L8));
}

TEST_F(DeviceCalls, ClipsUploadsToTheirLevel) {
    const auto texture = renderer.createTexture(64, 32, TextureFormat::A8, true);
    const std::vector<uint8_t> pixels(64 * 32, 7);
    texture->update(1, pixels.data());
    // A width of 0 means up to the right edge: 64 - 61 = 3 pixels, which gives the 3x1 in the
    // record.
    texture->updateRegion(0, 61, 2, 0, 1, pixels.data());
    // None of these four calls may write: they have no data, start past the width of 64, start at
    // -1, or name a level that does not exist. The log gets three lines in all.
    texture->update(0, nullptr);
    texture->updateRegion(0, 65, 0, 0, 0, pixels.data());
    texture->updateRegion(0, -1, 0, 2, 2, pixels.data());
    texture->update(40, pixels.data());
    EXPECT_THAT(Stored(texture)->writes, ElementsAre("2D level 1 at 0,0: 32x16", "2D level 0 at 61,2: 3x1"));
    EXPECT_THAT(Stored(texture)->lastBytes, ElementsAre(7, 7, 7));
    EXPECT_EQ(log.Lines().size(), 3u);
}

TEST_F(DeviceCalls, OnlyLevelZeroReplacesCompressedTextures) {
    // DXT1 stores each 4 x 4 block in 8 bytes, so 8 x 8 pixels need 4 * 8 = 32 bytes.
    const std::vector<uint8_t> blocks(32);
    for (const auto &texture : {renderer.createTextureWithPixelFormat(8, 8, PF_DXT1),
                                renderer.createTexture(8, 8, TextureFormat::DXT1, true)}) {
        texture->bind(0);
        // Nothing is bound yet, since a compressed texture gets its resource only with the first
        // upload of level 0.
        EXPECT_EQ(Draw().textures[0], nullptr);
        texture->update(0, blocks.data());
        texture->update(1, blocks.data());
        texture->bind(0);
        const auto first = Draw().textures[0];
        ASSERT_TRUE(first);
        // Still 8 wide, so the upload to level 1 went into the existing texture and did not
        // replace it by one of its own size.
        EXPECT_EQ(first->GetTextureImpl()->GetWidth(), 8u);
        texture->update(0, blocks.data());
        EXPECT_NE(Stored(texture), first->GetTextureImpl());
    }
}

TEST_F(DeviceCalls, ConvertsUnsupportedFormats) {
    device.unsupportedFormats = {PF_DXT1, PF_R5G6B5, PF_D24S8};
    const auto compressed = renderer.createTextureWithPixelFormat(4, 4, PF_DXT1);
    compressed->update(0, std::array<uint8_t, 8>{}.data());
    EXPECT_EQ(Stored(compressed)->GetPixelFormat(), PF_A8R8G8B8);
    // The texture keeps reporting the format of the data that callers upload, although the pixels
    // are stored as A8R8G8B8.
    EXPECT_EQ(compressed->getPixelFormat(), PF_DXT1);
    EXPECT_TRUE(log.Has("[Cocos hal]Device do not support texture format DXT1, try to convert it to A8R8G8B8"));

    auto picture = [](PixelFormat format) {
        return Pyramid::Create(std::make_shared<Surface>(2, 2, format, 2), false);
    };
    EXPECT_EQ(renderer.createTextureWithPyramid(picture(PF_R5G6B5))->getFormat(), TextureFormat::A8R8G8B8);
    EXPECT_TRUE(log.Has("[CocosHAL]Device do not support texture format R5G6B5"));
    // A depth format has no conversion to colours, so there is no texture at all, unlike for
    // R5G6B5 above.
    EXPECT_FALSE(renderer.createTextureWithPyramid(picture(PF_D24S8)));
    EXPECT_TRUE(log.Has("Image cannot convert to A8R8G8B8"));
}

TEST_F(DeviceCalls, IgnoresInvalidSamplerCodes) {
    const auto texture = renderer.createTexture(4, 4, TextureFormat::A8, false);
    // Returns the minification, magnification, and mip filters, and the wrap modes of U and V.
    auto after = [&](int filter, int wrapS, int wrapT) {
        texture->setSamplerParameters(hal::TextureFilter(filter), hal::TextureWrap(wrapS), hal::TextureWrap(wrapT));
        texture->bind(2);
        std::string text;
        for (int id : {0, 1, 2, 4, 5}) text += std::to_string(Draw().samplerStates[2][size_t(id)]);
        return text;
    };
    EXPECT_EQ(after(5, 0, 9), "11100");
    EXPECT_EQ(after(2, 1, 1), "11011");
    // Wrap code 9 is ignored, so V keeps the 1 from the call before, while U changes to 2.
    EXPECT_EQ(after(1, 2, 9), "00021");
    EXPECT_EQ(after(4, 3, 4), "11100");
}

TEST_F(DeviceCalls, BuffersCanBeWrittenUntilReleased) {
    const uint8_t bytes[] = {1, 2, 3, 4};
    const auto buffer = renderer.createVertexBuffer(bytes, 4);
    // Refers into the buffer's resource, so it is read only before the release below.
    const auto &stored = static_cast<tests::RecordingVertexBuffer &>(
        static_cast<KivoCocosVertexBuffer &>(*buffer).getResource()->GetImpl());
    EXPECT_FALSE(buffer->update(0, 0, bytes));
    EXPECT_TRUE(buffer->update(2, 2, bytes));
    EXPECT_FALSE(buffer->update(2, 4, bytes));
    // The empty update never reaches the device. The last one does, but 2 + 4 = 6 exceeds the 4
    // bytes, so the lock is refused and the bytes stay as they were.
    EXPECT_THAT(stored.writes, ElementsAre("lock 2+2 discard", "lock 2+4 discard refused"));
    EXPECT_THAT(stored.bytes, ElementsAre(1, 2, 1, 2));

    void *memory;
    ASSERT_TRUE(buffer->lock(0, 4, &memory));
    buffer->release();
    // The buffer is released while it is locked. The refused lock must also set the pointer to
    // null, because memory still holds the earlier address and is tested last.
    EXPECT_FALSE(buffer->isValid() || buffer->update(0, 4, bytes) || buffer->lock(0, 4, &memory) || memory);
    device.failingCreation = 1;
    // Unlike textures, a buffer that could not be created is still an object, and only isValid()
    // tells.
    EXPECT_FALSE(renderer.createIndexBuffer(nullptr, 6)->isValid());
}

TEST_F(DeviceCalls, DrawsUseTheirLayoutAndPrimitiveCount) {
    const auto vertices = renderer.createVertexBuffer(nullptr, 240);
    const auto indices = renderer.createIndexBuffer(nullptr, 24);
    for (auto [layout, size] : {std::pair(0, 20u), {1, 24}, {2, 20}, {7, 24}}) {
        slots = renderer.createBufferSlots(hal::VertexLayout(layout));
        EXPECT_TRUE(slots->setVertexBuffer(0, vertices));
        // These layouts have a single stream, so just slot 0 takes a buffer.
        EXPECT_FALSE(slots->setVertexBuffer(1, vertices) || slots->setVertexBuffer(8, vertices));
        EXPECT_EQ(slots->getStreamCount(), 1);
        EXPECT_EQ(static_cast<device::DrawVerticeParam &>(*Draw().param).slots->GetVertexSize(), size);
    }
    device.draws.clear();
    renderer.drawPrimitives(hal::PrimitiveType::TRIANGLE_STRIP, slots, 4, 2);
    renderer.drawIndexedPrimitives(hal::PrimitiveType::LINES, slots, indices, 6, 3);
    renderer.drawIndexedPrimitives(hal::PrimitiveType::TRIANGLES, slots, indices, 0, 1);
    // A negative count draws nothing, which is why three draws are expected after four calls.
    renderer.drawPrimitives(hal::PrimitiveType::TRIANGLE_STRIP, slots, 0, -2);
    ASSERT_EQ(device.draws.size(), 3u);
    const device::DrawParam &plain = *device.draws[0].param;
    EXPECT_EQ(std::tuple(plain.primitiveType, plain.baseVertex, plain.primitiveCount),
              std::tuple(device::PrimitiveType::TriangleStrip, 4, 2u));
    // The device still uses this parameter object, so the third draw must not overwrite it.
    const auto &indexed = static_cast<device::DrawIndiceParam &>(*device.draws[1].param);
    EXPECT_EQ(std::tuple(indexed.primitiveType, indexed.startIndex, indexed.primitiveCount, indexed.baseVertex),
              std::tuple(device::PrimitiveType::LineList, 6u, 3u, 0));
}

TEST_F(DeviceCalls, CreatesOneTargetForEachTexture) {
    const auto target = renderer.createOffscreenRenderTarget();
    auto bind = [&](const std::shared_ptr<hal::Texture2D> &texture) {
        target->setColorTexture(texture);
        renderer.setOffscreenRenderTarget(target);
        return device.GetRenderTarget();
    };
    const auto texture = renderer.createRenderTexture(8, 4, TextureFormat::A8R8G8B8, false);
    const auto built = bind(texture);
    EXPECT_FALSE(built->GetDepth() || built->GetStencil());
    // Binding the same texture again must reuse its target and not build a new one. Another
    // texture gets a target of its own size.
    EXPECT_EQ(bind(texture), built);
    EXPECT_EQ(bind(renderer.createRenderTexture(2, 6, TextureFormat::A8R8G8B8, false))->GetHeight(), 6u);
    EXPECT_EQ(renderer.getOffscreenRenderTarget(), target);
    device.SetRenderTarget(nullptr); // like the end of a frame
    // The renderer follows the device's current target, so it does not go on reporting one that
    // the device has dropped.
    EXPECT_EQ(renderer.getOffscreenRenderTarget(), nullptr);
}

TEST_F(DeviceCalls, ChangingAShaderDeletesItsPipelines) {
    const auto vertex = MakeShader(hal::ShaderStage::VERTEX, "v"), other = MakeShader(hal::ShaderStage(5), "o");
    auto pixel = MakeShader(hal::ShaderStage::PIXEL, "p");
    // A weak pointer does not keep the pipeline alive, so it shows when the renderer lets go of
    // it.
    std::weak_ptr<fx::IPipeline> pair = DrawWith(vertex, pixel);
    const std::weak_ptr<fx::IPipeline> otherPair = DrawWith(vertex, other);
    EXPECT_EQ(NameOf(pair.lock()) + ", " + NameOf(otherPair.lock()), "v p, v o");
    // The second request for the same pair returns the stored pipeline.
    EXPECT_EQ(DrawWith(vertex, pixel), pair.lock());

    const std::function<void()> changes[] = {
        [&] { pixel->setSource("new"); },
        [&] { pixel->setName("q"); },
        [&] { pixel->setDefine("A", "1"); },
        [&] { pixel = MakeShader(hal::ShaderStage::PIXEL, "r"); },
    };
    for (const auto &change : changes) {
        change();
        EXPECT_TRUE(pair.expired());
        EXPECT_EQ(NameOf(Draw().pipeline), "none");
        // Compiles the pair again, so that the next change has a pipeline to delete.
        pair = DrawWith(vertex, pixel);
    }
    // The pair with the other shader has survived all the changes, since only pipelines that
    // contain the changed shader are deleted.
    EXPECT_EQ(NameOf(pair.lock()) + ", " + NameOf(otherPair.lock()), "v r, v o");
    GetModule()->Prerelease();
    EXPECT_TRUE(pair.expired() && otherPair.expired());
}

TEST_F(DeviceCalls, CompilesAFailedPairAgain) {
    const auto vertex = MakeShader(hal::ShaderStage::VERTEX, "v"), pixel = MakeShader(hal::ShaderStage::PIXEL, "p");
    device.compiles = false;
    EXPECT_EQ(NameOf(DrawWith(vertex, pixel)), "none");
    EXPECT_TRUE(log.Has("KivoCocosRenderer::queryShaderConstantInfo: Failed to compile shader!"));
    device.compiles = true;
    // A failure must not be remembered for the pair, or this second attempt would return nothing
    // as well.
    EXPECT_EQ(NameOf(DrawWith(vertex, pixel)), "v p");
}

TEST_F(DeviceCalls, LoadsShadersInTheLanguageOfTheDevice) {
    const tests::ResourceFolder folder;
    for (const char *name : {"a_gl.b/s_gl.vs", "s_gl.vs", "s.vs"}) folder.Write(name, "text");

    const auto vertex = renderer.createShader(hal::ShaderStage::VERTEX),
               pixel = MakeShader(hal::ShaderStage::PIXEL, "");
    auto load = [&](const char *path) { return vertex->loadFromFile(path) ? NameOf(DrawWith(vertex, pixel)) : "-"; };
    // For this device, "_gl" is inserted before the dot of the folder as well as of the file.
    EXPECT_EQ(load("a.b/s.vs"), "a_gl.b/s_gl.vs ");
    // A name that already has the ending is found as it is, without a second "_gl".
    EXPECT_EQ(load("s_gl.vs"), "s_gl.vs ");
    EXPECT_EQ(load("missing.vs"), "-");
    // The failed load left the earlier shader in place, so it can still be drawn with.
    EXPECT_EQ(NameOf(DrawWith(vertex, pixel)), "s_gl.vs ");
    device.kind = device::DeviceKind::Direct3D9;
    // Direct3D 9 takes the path unchanged, although "s_gl.vs" exists too.
    EXPECT_EQ(load("s.vs"), "s.vs ");
}

} // namespace
} // namespace kivo::zidaruz
