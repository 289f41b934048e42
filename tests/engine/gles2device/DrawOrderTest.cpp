// Cases that are difficult for a device that draws later: each draw must use the state at the time of its call.

#include "engine/gles2device/GLES2SwapChain.h"
#include "engine/rm/UpdateCommand.h"
#include "tests/engine/gles2device/BlockedRenderThread.h"
#include "tests/engine/gles2device/BothDevices.h"

#include <thread>

namespace kivo::device {
namespace {

using math3d::Color32;
using rm::ResourceManager;
using rm::ResourceUsage;

class DrawOrderTest : public BothDevices {
protected:
    static constexpr uint32_t kColors[] = {0xffff0000, 0xff00ff00, 0xff0000ff, 0xffffffff}; // "rgbw"

    void SetColumn(int32_t column) { device.SetViewport({16 * column, 0, 16 * column + 16, kHeight}); }
    // Records everything before anything is drawn.
    template <class Work>
    std::string ShowDeferred(Work draw) {
        return Show([&] {
            const BlockedRenderThread held;
            draw();
        });
    }
    static Resource MakeSquare(uint32_t side) {
        return ResourceManager::Instance().CreateResource(
            rm::TextureDesc{.width = side, .height = side, .format = image::PF_A8R8G8B8}, {.shadows = 1});
    }
    // Fills the texture from memory that is freed when this returns.
    static void Fill(const Resource &texture, uint32_t color) {
        const uint32_t side = texture->GetTextureImpl()->GetWidth();
        image::Surface surface(side, side, image::PF_A8R8G8B8, 2u);
        std::fill_n(reinterpret_cast<uint32_t *>(surface.GetData()->GetData()), side * side, color);
        texture->Update(rm::UpdateTextureCommand::Create({.surface = surface.GetData().get()}));
    }
    // Draws u as red and v as green.
    std::shared_ptr<fx::Effect> MakeUVEffect() { return CompileFill("vec4(uv, 0, 1)"); }
    static std::array<Vertex, 4> MakeQuad(float u, float v) {
        return {{{-1, 1, u, v}, {-1, -1, u, v}, {1, 1, u, v}, {1, -1, u, v}}};
    }
};
KIVO_ON_BOTH_DEVICES(DrawOrderTest);

TEST_P(DrawOrderTest, EachDrawHasItsOwnUniformsAndStates) {
    auto effect = CompileFill("tint", "uniform vec4 tint;", "float4 tint;");
    float *tint = effect->GetParamFloatData(effect->FindParam("tint"));
    auto draw = MakeDraw(kQuad);
    EXPECT_EQ(ShowDeferred([&] {
                  tint[0] = 1;
                  effect->ApplyPass(1, 1, &device); // applied, but not drawn with
                  for (int32_t column = 0; column < 4; ++column) {
                      SetColumn(column);
                      tint[1] = column > 0;
                      tint[2] = column > 1;
                      device.ApplyRenderState(fx::RS_ColorWriteMask, column == 3 ? 4 : 15);
                      Draw(*effect, draw);
                  }
                  draw->primitiveCount = 0;
              }),
              "rywb rywb");
}

// Each draw uses another column of one buffer. The second draw also changes a uniform, the third a uniform and a
// state, and the fourth the state and the effect.
TEST_P(DrawOrderTest, ClonedDrawsSeeChangesSinceTheLastDraw) {
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;
    for (float x : {-1.f, -.5f, 0.f, .5f})
        for (Vertex corner : {Vertex{x, 1, 0, 0}, {x, -1, 0, 0}, {x + .5f, 1, 0, 0}, {x + .5f, -1, 0, 0}}) {
            indices.push_back(uint16_t(vertices.size()));
            vertices.push_back(corner);
        }
    auto draw = std::make_shared<DrawIndiceParam>(*MakeDraw(vertices));
    draw->indexBuffer = ResourceManager::Instance().CreateResource(
        rm::IndexBufferDesc{rm::IndexType::Bits16, uint32_t(indices.size() * 2), indices.data()});
    draw->primitiveCount = 2;

    auto tinted = CompileFill("tint", "uniform vec4 tint;", "float4 tint;"), white = CompileFill("vec4(1)");
    float *tint = tinted->GetParamFloatData(tinted->FindParam("tint"));
    for (int frame = 0; frame < 2; ++frame) {
        EXPECT_EQ(ShowDeferred([&] {
                      for (uint32_t column = 0; column < 4; ++column) {
                          draw->startIndex = 4 * column;
                          std::fill_n(tint, 4, 1.f);
                          if (column < 2) tint[1 - column] = tint[2] = 0;
                          device.ApplyRenderState(fx::RS_ColorWriteMask, column == 2 ? 4 : 15);
                          ASSERT_TRUE((column == 3 ? white : tinted)->ApplyPass(1, 1, &device));
                          device.Draw(draw, column > 0);
                      }
                  }),
                  "rgbw rgbw")
            << frame;
    }
}

// Small textures are copied through the ring buffer, and large ones separately.
TEST_P(DrawOrderTest, DrawsSeeTheTextureAsOfTheirCall) {
    for (const uint32_t side : {2u, 256u}) {
        const Resource texture = MakeSquare(side);
        auto effect = MakeTextured(texture);
        for (int frame = 0; frame < 3; ++frame) {
            const std::string shown = ShowDeferred([&] {
                for (int32_t column = 0; column < 4; ++column) {
                    SetColumn(column);
                    Fill(texture, kColors[(column + frame) % 4]);
                    DrawQuad(*effect);
                }
            });
            EXPECT_EQ(shown.substr(0, 4), std::string("rgbwrgbw").substr(size_t(frame), 4)) << side;
        }
    }
}

TEST_P(DrawOrderTest, DrawsSeeTheBufferAsOfTheirCall) {
    auto effect = MakeUVEffect();
    const auto red = MakeQuad(1, 0), green = MakeQuad(0, 1), yellow = MakeQuad(1, 1);
    for (const uint32_t size : {64u, 4096u, 1u << 20}) {
        for (const bool memoryCopy : {false, true}) {
            const Resource buffer = ResourceManager::Instance().CreateResource(rm::VertexBufferDesc{size},
                                                                               {.usage = ResourceUsage::Dynamic,
                                                                                .shadows = device.GetShadowCount(),
                                                                                .historyLimit = 6,
                                                                                .memoryCopy = memoryCopy});
            auto lock = [&](const std::array<Vertex, 4> &quad, rm::WriteOptions options) {
                std::memcpy(buffer->Lock({0, size}, options), quad.data(), sizeof quad);
                buffer->Unlock();
            };
            const rm::BufferRange halves[] = {{0, 32, &red[0]}, {size, 1, "!"}, {32, 32, &red[2]}};
            const std::function<void()> writes[] = {
                [&] { lock(green, {.discard = true}); },
                [&] { buffer->Update(rm::BatchUpdateVertexBufferCommand::CreateCopy(halves)); },
                [&] { lock(yellow, {.history = true}); },
                [&] { buffer->Update(rm::UpdateVertexBufferCommand::CreateCopy(0, 64, &green), {.history = true}); },
            };
            auto draw = MakeDraw(kQuad);
            draw->slots->SetBuffer(0, buffer);
            auto frame = [&] {
                for (int32_t column = 0; column < 4; ++column) {
                    SetColumn(column);
                    writes[column]();
                    Draw(*effect, draw);
                }
            };
            for (int i = 0; i < 2; ++i) EXPECT_EQ(ShowDeferred(frame), "gryg gryg") << size << ' ' << memoryCopy;
        }
    }
    EXPECT_TRUE(log.Has("Update vertexbuffer overflow! Offset 4096, size 1, buffer size 4096"));
}

TEST_P(DrawOrderTest, LockKeepsBytesThatAreNotWritten) {
    auto effect = MakeUVEffect();
    std::vector<Vertex> vertices(100);
    std::ranges::copy(MakeQuad(1, 0), vertices.begin());
    for (const ResourceUsage usage : {ResourceUsage::Static, ResourceUsage::Dynamic}) {
        const Resource buffer =
            ResourceManager::Instance().CreateResource(rm::VertexBufferDesc{1600, vertices.data()}, {.usage = usage});
        EXPECT_EQ(buffer->Lock({1590, 11}), nullptr);
        for (Vertex &vertex : std::span(static_cast<Vertex *>(buffer->Lock({0, 64})), 4)) vertex.v = 1;
        buffer->Unlock();
        auto draw = MakeDraw(kQuad);
        draw->slots->SetBuffer(0, buffer);
        EXPECT_EQ(Show([&] { Draw(*effect, draw); }), "yyyy yyyy");
    }
}

// Nothing is drawn between the change of the target and the copy.
TEST_P(DrawOrderTest, CopiesAndCapturesReadTheirOwnTargets) {
    const Resource drawn = MakeTargetTexture(), copy = MakeTargetTexture();
    auto target = ResourceManager::Instance().CreateRenderTarget(SurfaceOf(drawn), nullptr, nullptr);
    auto effect = MakeTextured(copy);
    EXPECT_EQ(ShowDeferred([&] {
                  device.SetRenderTarget(target);
                  device.Clear(ClearColor, Color32(kColors[0]), 1, 0);
                  device.SetRenderTarget(nullptr);
                  device.Clear(ClearColor, Color32(kColors[1]), 1, 0);
                  device.SetRenderTarget(target);
                  device.CopyTargetToTexture({}, copy);
                  device.SetRenderTarget(nullptr);
                  SetColumn(1);
                  DrawQuad(*effect);
                  device.SetRenderTarget(target);
                  device.Clear(ClearColor, Color32(kColors[2]), 1, 0);
              }),
              "grgg grgg");
}

TEST_P(DrawOrderTest, ReleasesResourcesThatCommandsStillUse) {
    for (int frame = 0; frame < 4; ++frame) {
        EXPECT_EQ(ShowDeferred([&] {
                      const Resource texture = MakeTargetTexture();
                      device.SetRenderTarget(
                          ResourceManager::Instance().CreateRenderTarget(SurfaceOf(texture), nullptr, nullptr));
                      DrawPicture(MakePicture());
                      device.SetRenderTarget(nullptr);
                      DrawPicture(texture);
                      Fill(MakeSquare(2), 0); // and never drawn
                      MakeVertices(nullptr, 4096)->Update(rm::UpdateVertexBufferCommand::CreateCopy(0, 1, "x"));
                      device.ResetStates();
                  }),
                  "bbww rrgg");
    }
    EXPECT_EQ(Errors(), "");
}

TEST_P(DrawOrderTest, RecordsMoreCommandsThanTheRingBufferHolds) {
    auto effect = CompileFill("bones[int(uv.x * 255.9)]", "uniform vec4 bones[256];", "float4 bones[256];");
    float *bones = effect->GetParamFloatData(effect->FindParam("bones"));
    auto draw = MakeDraw(MakeQuad(0, 0));
    constexpr int kDraws = 2 * RenderCommandRing::kCapacity / 4096;
    EXPECT_EQ(Show([&] {
                  for (int i = 0; i < kDraws; ++i) {
                      const int column = i * 4 / kDraws;
                      SetColumn(column);
                      for (int channel = 0; channel < 3; ++channel)
                          bones[channel] = float(kColors[column] >> (16 - 8 * channel) & 1);
                      bones[4] = float(i);
                      Draw(*effect, draw);
                  }
              }),
              "rgbw rgbw");
}

TEST_P(DrawOrderTest, LoaderThreadWritesWhileFramesAreDrawn) {
    struct Made {
        std::shared_ptr<fx::Effect> effect;
        std::shared_ptr<DrawParam> draw;
    };
    std::promise<Made> made[8];
    std::jthread loader([&] {
        static_cast<GLES2SwapChain &>(*device.GetPrimarySwapChain()).BindContext(0);
        std::vector<Vertex> vertices(std::begin(kQuad), std::end(kQuad));
        vertices.resize(100);
        for (size_t i = 0; i < std::size(made); ++i) {
            const Resource texture = MakeSquare(16);
            Fill(texture, kColors[i % 4]);
            made[i].set_value({MakeTextured(texture), MakeDraw(vertices)});
        }
    });
    auto busy = MakeTextured(MakePicture());
    for (size_t i = 0; i < std::size(made); ++i) {
        std::future<Made> next = made[i].get_future();
        do {
            device.BeginRender();
            DrawQuad(*busy);
            device.EndRender();
        } while (next.wait_for(std::chrono::seconds(0)) != std::future_status::ready);
        const Made loaded = next.get();
        loaded.draw->primitiveCount = 2;
        EXPECT_EQ(Show([&] { Draw(*loaded.effect, loaded.draw); })[0], "rgbw"[i % 4]);
    }
}

} // namespace
} // namespace kivo::device
