/*
 * Exercises render targets from creation through drawing, resolving, copying and device loss to
 * their release. Targets sets up the texture and target managers, which are singletons, and must
 * leave them empty for the next test. The TargetDraws tests draw coloured cells and read the
 * window back as rows of letters, one letter per cell, with a texture shown in the window first if
 * its content is wanted. The TargetTest tests check recorded device calls, ids, counters and
 * reports instead. Drawing follows one order: begin the frame, apply a target, clear it once, then
 * paint.
 */
#include "engine/fx/Effect.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/render/resource/TextureMgr.h"
#include "engine/render/target/RenderCommand.h"
#include "engine/render/target/RenderTargetMgr.h"
#include "engine/utils/profiling/PerfSystem.h"
#include "engine/utils/xml/XmlDoc.h"
#include "tests/engine/render/geometry/GeometryFixture.h"

#include <gmock/gmock.h>

namespace kivo::render {
namespace {

using testing::ElementsAre;

// Textures and render targets, from the creation of the back buffer to their deletion.
class Targets {
public:
    Targets() {
        textures.Init();
        EXPECT_TRUE(manager.CreateBackBuffer());
    }
    // Targets go before the textures they draw into, and the held pointers before the texture
    // manager releases the rest. The resolution scale is put back because the manager outlives
    // this object.
    ~Targets() {
        manager.DestroyAll();
        manager.SetResolutionScale(1);
        held_.clear();
        textures.ReleaseAll();
    }

    // The list keeps a reference to the texture, so the plain pointer stays valid until the end of
    // the test even when no target uses it.
    ITexture *MakeTexture(int32_t width = 16, int32_t height = 8, image::PixelFormat format = {},
                          TextureKind kind = TextureKind::Normal) {
        const TextureRequest request{format, width, height, TextureUsage::RenderTarget, 1, kind};
        return held_.emplace_back(textures.CreateEmptyTexture("test", request)).get();
    }
    RenderTarget &MakeTarget(image::PixelFormat depth = {}) {
        return *manager.CreateTextureTarget("test", MakeTexture(), nullptr, depth);
    }
    RenderTarget &BackBuffer() { return *manager.GetRenderTarget(kBackBuffer); }
    // Targets let go of their device objects before the textures do. ResetDevice() goes the other
    // way round, because the targets are rebuilt on top of restored textures.
    void LoseDevice() {
        manager.ReleaseDeviceObjects();
        textures.OnDeviceLost();
    }
    void ResetDevice() {
        textures.RestoreDeviceTextures();
        EXPECT_TRUE(manager.RecreateDeviceObjects());
    }

    TextureMgr &textures = TextureMgr::Instance();
    RenderTargetMgr &manager = RenderTargetMgr::Instance();

private:
    std::vector<TexturePtr> held_;
};

// --- What the window shows

class TargetDraws : public DrawnGeometry, public Targets {
protected:
    // Fills a cell of the viewport.
    void Paint(uint32_t cell, char letter, float depth = 0) {
        auto vertices = grid.Triangles(cell, letter);
        for (ColorVertex &vertex : vertices) vertex.z = depth;
        Paint(vertices);
    }
    // Draws with the current effect, so a test can replace that member to paint with its own
    // shader. The buffer lives for this one draw.
    void Paint(std::span<const ColorVertex> vertices) {
        IVertexBuffer &buffer = *managers->CreateVertexBuffer(&managers.GetColorFormat(false), "");
        buffer.SetPrimitiveType(PrimitiveType::TriangleList);
        buffer.SetStream(0, MakeVertices(vertices));
        const DrawRange range{.primitiveCount = uint32_t(vertices.size() / 3)};
        gpu.Use(*effect);
        buffer.Draw({.ranges = {&range, 1}});
        buffer.Release();
    }
    // The target has to be bound before it is cleared. A second Begin() in the same frame binds it
    // again but keeps what has been drawn. A failed ASSERT leaves only this function, not the
    // test.
    static void Begin(RenderTarget &target) {
        ASSERT_TRUE(target.Apply());
        target.ClearOnce();
    }
    // Draws a frame. If a texture is given, shows it in the window at the end.
    tests::Picture Draw(const std::function<void()> &draw, const ITexture *texture = nullptr) {
        manager.BeginFrame();
        return gpu.Show([&] {
            draw();
            if (!texture) return;
            Begin(BackBuffer());
            gpu.DrawTexture(texture->GetDeviceTexture());
        });
    }
    std::string Letters(const std::function<void()> &draw, const ITexture *texture = nullptr) {
        return Draw(draw, texture).Letters(4, 2);
    }
    std::string Letters(const ITexture *texture) {
        return Letters([] {}, texture);
    }
};
KIVO_WITH_AND_WITHOUT_DRAW_LIST(TargetDraws);

TEST_P(TargetDraws, ClearsTheBackBufferOncePerFrame) {
    BackBuffer().SetClearColor(0xff0000ff);
    const math3d::Color32 sky(0xff00ffff);
    EXPECT_EQ(Letters([&] {
                  BackBuffer().Apply();
                  // The first clear wins: the window turns cyan from the given colour, and the
                  // later Begin() and ClearAllTargets() leave the red cell alone. The next frame
                  // starts anew and uses the target's own blue.
                  BackBuffer().ClearOnce(&sky);
                  Paint(1, 'r');
                  Begin(BackBuffer());
                  manager.ClearAllTargets();
              }),
              "crcc cccc");
    EXPECT_EQ(Letters([&] { manager.ClearAllTargets(); }), "bbbb bbbb");
}

TEST_P(TargetDraws, SupportsViewportsOfTheBackBuffer) {
    // Without a texture the target draws into a part of the back buffer, here the upper right
    // quarter.
    RenderTarget &corner = *manager.CreateTextureTarget("corner", nullptr);
    corner.SetViewport({32, 0, 32, 16});
    corner.SetClearColor(0xff00ff00);
    auto draw = [&] {
        Begin(BackBuffer());
        Begin(corner);
        Paint(0, 'w');
        Begin(BackBuffer());
        Paint(4, 'r');
    };
    // Cells follow the viewport: 32 x 16 pixels divided into 4 x 2 cells gives 8 x 8 pixels. That
    // is a quarter of a cell of the window, too little to show up in the letters.
    EXPECT_EQ(Draw(draw).Count(0xffffff), 8 * 8u);
    EXPECT_EQ(Letters(draw), ".... r...");
    // Only now does its ClearOnce() do anything, and it fills just its viewport.
    corner.SetAutoClear(true);
    EXPECT_EQ(Letters(draw), "..gg r...");
}

TEST_P(TargetDraws, TexturesStartAtTheTopLeft) {
    RenderTarget &target = MakeTarget(image::PF_D24S8);
    RenderCommand commands;
    commands.SetClearColor(true, 0xff0000ff);
    commands.SetClearDepth(true, .5f);
    commands.SetViewport({0, 0, 8, 4});
    EXPECT_EQ(Letters([&] {
                  Begin(BackBuffer());
                  Paint(7, 'y');
                  target.Apply();
                  commands.Execute();
                  // Two cells share the viewport of 8 x 4, so each covers 4 x 4 pixels, the size
                  // of one letter when the texture of 16 x 8 is read as 4 x 2 cells.
                  grid = {2, 1};
                  Paint(0, 'w', .5f); // hidden by the depth that the clear has set
                  Paint(1, 'r', -.5f);
              }),
              ".... ...y");
    EXPECT_EQ(Letters(target.GetTexture()), "brbb bbbb");
}

TEST_P(TargetDraws, SupportsCubeFaces) {
    ITexture *cube = MakeTexture(8, 8, {}, TextureKind::Cube);
    const uint32_t colors[] = {0xffff0000, 0xff00ff00, 0xff0000ff, 0xffffff00, 0xff00ffff, 0xffff00ff};
    // The shader picks an axis by column, 0, 1, 2 and 2 again, and the positive side in the upper
    // row. The faces are filled in the order +x, -x, +y, -y, +z, -z, so the upper row reads red,
    // blue, cyan, cyan and the lower one green, yellow, magenta, magenta.
    auto faces = gpu.Compile({"in vec3 position; void main() { gl_Position = vec4(position, 1); }",
                              "uniform samplerCube cube; out vec4 result; void main() {"
                              "  vec3 way = vec3(0); int axis = min(int(gl_FragCoord.x) / 16, 2);"
                              "  way[axis] = gl_FragCoord.y > 16. ? 1. : -1.; result = texture(cube, way); }",
                              "texture cube;", "SamplerTexture[0] = cube;"});
    faces->SetParamData(faces->FindParam("cube"), cube->GetDeviceTexture());
    EXPECT_EQ(Letters([&] {
                  for (uint32_t face = 0; face < 6; ++face) {
                      RenderTarget &target = *manager.CreateTextureTarget("face", cube, nullptr, {}, face);
                      target.SetClearColor(colors[face]);
                      Begin(target);
                  }
                  Begin(BackBuffer());
                  effect = faces;
                  grid = {1, 1};
                  Paint(0, 'w');
              }),
              "rbcc gymm");
    EXPECT_EQ(manager.CreateTextureTarget("face", cube, nullptr, {}, 6), nullptr);
}

TEST_P(TargetDraws, ResolvesSamplesIntoATexture) {
    ITexture *texture = MakeTexture(64, 32);
    RenderTarget &target = *manager.CreateSurfaceTarget("samples", {texture, 64, 32, {}, image::PF_D24S8, 4});
    const uint32_t white = ToBytes('w');
    const ColorVertex topLeft[] = {{-1, 1, 0, white}, {1, 1, 0, white}, {-1, -1, 0, white}};
    const tests::Picture picture = Draw(
        [&] {
            Begin(target);
            Paint(topLeft);
            target.Resolve();
        },
        texture);
    EXPECT_EQ(picture.Letters(4, 2), "www. w...");
    // The edge runs diagonally through 32 rows, with at least one mixed pixel expected in each.
    // Four samples allow a quarter, a half or three quarters of white, and these greys are within
    // 0x48 of 0x80.
    EXPECT_GE(picture.Count(tests::Rgb(0x808080, 0x48)), 32u) << "along the edge";
}

TEST_P(TargetDraws, ResolvesOneTextureIntoAnother) {
    ITexture *destination = MakeTexture(32, 32);
    // Draws go to the smaller second texture, and Resolve() stretches them over the first one.
    RenderTarget &target = *manager.CreateTextureTarget("two", destination, MakeTexture());
    auto draw = [&] {
        Begin(target);
        Paint(2, 'g');
        target.Resolve();
        Begin(BackBuffer());
        target.Resolve(); // has no effect while another target is bound
    };
    // Cell 2 starts at half the width and is a quarter wide, so in a window of 64 pixels it spans
    // 32 to 48, with 40 in its middle.
    EXPECT_EQ(Draw(draw, destination).At(40, 6), tests::Rgb(0x00ff00));
}

TEST_P(TargetDraws, SupportsFourTexturesAtOnce) {
    effect = gpu.Compile({"in vec3 position; void main() { gl_Position = vec4(position, 1); }",
                          "out vec4 results[4]; void main() { results[0] = vec4(1, 0, 0, 1);"
                          "results[1] = vec4(0, 1, 0, 1); results[2] = vec4(0, 0, 1, 1); results[3] = vec4(1); }"});
    RenderTarget &target = *manager.CreateMultipleTarget("mrt_target", {});
    // The cell moves in the second round, so content left from before the device loss can't pass
    // for a new drawing.
    for (const std::string pattern : {"x... ....", ".x.. ...."}) {
        Draw([&] {
            Begin(target);
            Paint(uint32_t(pattern.find('x')), 'w');
        });
        for (uint32_t i = 0; i < 4; ++i) {
            std::string expected = pattern;
            // Output i writes its own colour, which shows that the four textures are neither
            // swapped nor copies of one another.
            expected[pattern.find('x')] = "rgbw"[i];
            EXPECT_EQ(Letters(target.GetTexture(i)), expected);
        }
        EXPECT_EQ(target.GetColorMemorySize(), 4 * 64 * 32 * 4u);
        LoseDevice();
        EXPECT_FALSE(target.Apply()) << "and its draws don't go to the window";
        ResetDevice();
    }
}

TEST_P(TargetDraws, SupportsDepthOnlyTargets) {
    ITexture *depth = MakeTexture(16, 8, image::PF_D24S8);
    RenderTarget &shadow = *manager.CreateShadowMapTarget("shadow"), &color = MakeTarget();
    ASSERT_TRUE(color.SetDepthTexture(depth));
    auto draw = [&] {
        // Set in each frame because this target forgets its depth texture when the device is
        // reset, as checked below. The colour target is given the same texture once and keeps it.
        ASSERT_TRUE(shadow.SetDepthTexture(depth));
        shadow.SetClearFlags(device::ClearDepth);
        Begin(shadow);
        // Leaves only depth behind, nearer than the cells painted next at depth 0. The red cell 1
        // is therefore hidden, while 0 and 2 appear.
        Paint(1, 'w', -.5f);
        Begin(color);
        for (uint32_t cell : {0, 1, 2}) Paint(cell, 'r');
    };
    EXPECT_EQ(Letters(draw), ".... ....") << "nothing has gone to the window";
    EXPECT_EQ(Letters(color.GetTexture()), "r.r. ....");

    LoseDevice();
    ResetDevice();
    EXPECT_FALSE(shadow.GetDepthSurface());
    EXPECT_EQ(Letters(draw, color.GetTexture()), "r.r. ....");
}

TEST_P(TargetDraws, RefusesDepthFormatsForColors) {
    ITexture *depths = MakeTexture(16, 8, image::PF_D24S8), *colors = MakeTexture(16, 8);
    EXPECT_FALSE(manager.CreateTextureTarget("drawn", depths));
    EXPECT_FALSE(manager.CreateTextureTarget("resolved", depths, colors));
    EXPECT_FALSE(manager.CreateSurfaceTarget("resolved", {depths, 16, 8}));
    EXPECT_FALSE(manager.CreateSurfaceTarget("drawn", {colors, 16, 8, image::PF_D24S8}));
}

TEST_P(TargetDraws, RestoresSharedDepthAfterAReset) {
    RenderTarget &borrower = MakeTarget(image::PF_D24S8), &lender = MakeTarget(image::PF_D24S8);
    auto draw = [&] {
        Begin(lender);
        // This near depth in cell 0 hides the borrower's green cell only while both use the same
        // depth surface. The letters thus tell "gg.." with separate surfaces from ".g.." with a
        // shared one.
        Paint(0, 'w', -.5f);
        Begin(borrower);
        for (uint32_t cell : {0, 1}) Paint(cell, 'g');
    };
    EXPECT_EQ(Letters(draw, borrower.GetTexture()), "gg.. ....");
    ASSERT_TRUE(borrower.ShareDepthSurface(lender.GetId()));
    EXPECT_EQ(Letters(draw, borrower.GetTexture()), ".g.. ....");
    LoseDevice();
    ResetDevice();
    EXPECT_EQ(Letters(draw, borrower.GetTexture()), ".g.. ....");

    // Once the lender is gone, the next reset has nothing to share, and the borrower again clears
    // colour, depth and stencil itself.
    manager.ReleaseRenderTarget(lender.GetId());
    LoseDevice();
    ResetDevice();
    EXPECT_TRUE(borrower.GetDepthSurface()) << "one of its own again";
    EXPECT_EQ(borrower.GetClearFlags(), 7u);
}

TEST_P(TargetDraws, AReusedIdDrawsIntoTheNewTarget) {
    ITexture *first = MakeTexture(), *second = MakeTexture();
    Draw([&] {
        for (auto [texture, cell] : {std::pair(first, 0), {second, 5}}) {
            RenderTarget &target = *manager.CreateTextureTarget("", texture);
            // Both rounds get id 1. If the manager still took the released target for the bound
            // one, the second drawing would miss its texture.
            ASSERT_EQ(target.GetId(), 1);
            Begin(target);
            Paint(cell, 'm');
            manager.ReleaseRenderTarget(1);
            EXPECT_EQ(manager.GetCurrent(), nullptr);
        }
    });
    EXPECT_EQ(Letters(first), "m... ....");
    EXPECT_EQ(Letters(second), ".... .m..");
}

TEST_P(TargetDraws, CopiesDoNotChangeTheBoundTarget) {
    ITexture *resolved = MakeTexture(64, 32);
    RenderTarget &source = MakeTarget(), &copy = MakeTarget();
    RenderTarget &samples = *manager.CreateSurfaceTarget("", {.width = 32, .height = 32, .samples = 4});
    RenderTarget &surface = *manager.CreateSurfaceTarget("", {resolved, 64, 32});
    RenderTarget &corner = *manager.CreateTextureTarget("", nullptr);
    // This is exactly cell 7 of the window, so the yellow letter at the end proves that both the
    // target and its viewport survived the copies.
    corner.SetViewport({48, 16, 16, 16});
    ITexture *kept = nullptr;
    EXPECT_EQ(Letters([&] {
                  Begin(source);
                  Paint(1, 'r');
                  // Taken before the blue cell is painted, so it must hold only the red one. While
                  // another target is bound, no copy is handed out.
                  kept = source.GetCopyTexture();
                  Paint(6, 'b');
                  Begin(corner);
                  EXPECT_EQ(source.GetCopyTexture(), nullptr);
                  EXPECT_TRUE(manager.CopyTarget(source, copy));
                  // The way through the sampled surface also changes the size, from 16 x 8 to 32 x
                  // 32 and then 64 x 32, and the cells must keep their places.
                  EXPECT_TRUE(manager.CopyTarget(source, samples));
                  EXPECT_TRUE(manager.CopyTarget(samples, surface));
                  EXPECT_FALSE(manager.CopyTarget(source, BackBuffer()));
                  grid = {1, 1};
                  Paint(0, 'y');
                  surface.Apply();
                  surface.Resolve();
              }),
              ".... ...y");
    EXPECT_EQ(Letters(kept), ".r.. ....");
    EXPECT_EQ(Letters(copy.GetTexture()), ".r.. ..b.");
    EXPECT_EQ(Letters(resolved), ".r.. ..b.");
}

// --- Calls of the device

class TargetTest : public RecordedGeometry, public Targets {
protected:
    // Joins the attributes with bars and puts a dash for a missing one, so that a whole entry is
    // compared in one line.
    static std::string Get(const utils::XmlDoc &element, std::initializer_list<const char *> names) {
        std::string all, text;
        for (const char *name : names) {
            element->GetAttributeString("", name, text, "-");
            all += (all.empty() ? "" : "|") + text;
        }
        return all;
    }
};

TEST_F(TargetTest, HandlesTheLimitOfIds) {
    for (int id = 1; id < 255; ++id) ASSERT_EQ(manager.CreateNullTarget("")->GetId(), id);
    EXPECT_EQ(manager.CreateNullTarget(""), nullptr);
    EXPECT_TRUE(log.Has("all 254 are in use"));
    EXPECT_EQ(manager.CreateMultipleTarget("", {}), nullptr);
    EXPECT_EQ(manager.GetRenderTarget(kNoTarget), nullptr);
    EXPECT_EQ(BackBuffer().GetName(), "backbuffer");
    // Releasing an id twice, or releasing 0, must do no harm. Of the two free ids the lower one,
    // 7, is given out next.
    for (TargetId id : {200, 7, 7, 0}) manager.ReleaseRenderTarget(id);
    EXPECT_EQ(MakeTarget().GetId(), 7);

    manager.DestroyAll();
    EXPECT_EQ(manager.CreateNullTarget(""), nullptr) << "without a back buffer";
}

TEST_F(TargetTest, AFailedTargetUsesNoId) {
    ITexture *texture = MakeTexture();
    // The colour texture exists already, so the creation that fails is that of the depth surface.
    // Neither this nor the next two failures may use up an id, and the last line still gets 1.
    device.failingCreation = 1;
    EXPECT_EQ(manager.CreateTextureTarget("", texture, nullptr, image::PF_D24S8), nullptr);
    EXPECT_TRUE(log.Has("Failed to create DepthStencilSurface (16*8)"));
    EXPECT_EQ(manager.CreateTextureTarget("", textures.GetDefaultTexture(0, TextureKind::Normal)), nullptr);
    EXPECT_EQ(manager.CreateSurfaceTarget("", {}), nullptr);
    EXPECT_EQ(MakeTarget().GetId(), 1);
}

TEST_F(TargetTest, ClearsOnlyItsOwnSurfaces) {
    RenderTarget &plain = MakeTarget(), &depth = MakeTarget(image::PF_D16), &stencil = MakeTarget(image::PF_D24S8);
    // The flags add up from 1 for colour, 2 for depth and 4 for stencil. D16 has no stencil and
    // gives 3.
    EXPECT_EQ(plain.GetClearFlags(), 1u);
    EXPECT_EQ(depth.GetClearFlags(), 3u);
    EXPECT_EQ(stencil.GetClearFlags(), 7u);
    EXPECT_EQ(BackBuffer().GetClearFlags(), 7u);

    // Refused because the first has no depth, the second is the back buffer and the third does not
    // exist.
    for (TargetId id : {plain.GetId(), kBackBuffer, TargetId(99)}) EXPECT_FALSE(depth.ShareDepthSurface(id));
    EXPECT_FALSE(BackBuffer().ShareDepthSurface(depth.GetId()));
    EXPECT_TRUE(depth.ShareDepthSurface(stencil.GetId()));
    // A borrower leaves clearing the depth to its owner and keeps only the colour flag, while its
    // depth format becomes that of the lender.
    EXPECT_EQ(depth.GetClearFlags(), 1u);
    EXPECT_EQ(depth.GetDepthFormat(), image::PF_D24S8);
    EXPECT_TRUE(stencil.ClearDepthSurface());
    EXPECT_FALSE(stencil.ClearDepthSurface());
    EXPECT_EQ(stencil.GetClearFlags(), 1u);
}

TEST_F(TargetTest, IsBoundAgainOnlyAfterChanges) {
    RenderTarget &target = MakeTarget(), &lender = MakeTarget(image::PF_D16);
    // Counts how often one Apply() reaches the device. Applying a bound target again costs nothing
    // until its surfaces change or EndRender() drops the binding.
    auto binds = [&] {
        device.calls.clear();
        target.Apply();
        return std::ranges::count(device.calls, "DoSetRenderTarget 16x8");
    };
    EXPECT_EQ(binds(), 1);
    EXPECT_EQ(binds(), 0);
    target.ShareDepthSurface(lender.GetId());
    EXPECT_EQ(binds(), 1);
    device.EndRender();
    EXPECT_EQ(binds(), 1);
}

TEST_F(TargetTest, CountsClearsPerFrame) {
    RenderTarget &target = MakeTarget();
    auto clears = [&] {
        device.calls.clear();
        target.ClearOnce();
        return !device.calls.empty();
    };
    // A forced clear does not use up the turn of the frame, so the next ClearOnce() still clears.
    target.ForceClear();
    EXPECT_TRUE(clears());
    EXPECT_FALSE(clears());
    target.RequestClear();
    EXPECT_TRUE(clears());
    manager.BeginFrame();
    target.SetAutoClear(false);
    // The call uses up the turn although nothing is cleared, which is why turning the automatic
    // clear on comes too late for this frame.
    EXPECT_FALSE(clears());
    target.SetAutoClear(true);
    EXPECT_FALSE(clears()) << "its turn is over";
    manager.BeginFrame();
    device.state = device::DeviceState::Lost;
    EXPECT_FALSE(clears());
}

TEST_F(TargetTest, DynamicResolutionScalesViewportAndScissor) {
    RenderTarget &target = *manager.CreateSurfaceTarget("", {.width = 1280, .height = 720});
    manager.SetResolutionScale(.5f);
    // The scale takes effect only if both the global switch and the target's own setting are on:
    // 1280 * 0.5 = 640. The area that the target reports stays unscaled.
    auto widthWith = [&](bool enabled, bool follows) {
        g_renderSwitches.dynamicResolution = enabled;
        target.SetDynamicResolution(follows);
        target.Apply();
        return device.GetViewport().right;
    };
    EXPECT_EQ(widthWith(false, true), 1280);
    EXPECT_EQ(widthWith(true, false), 1280);
    EXPECT_EQ(widthWith(true, true), 640);
    EXPECT_EQ(device.GetViewport().bottom, 360);
    EXPECT_EQ(device.GetScissor(), (math3d::IntRect{0, 0, 640, 360}));
    EXPECT_EQ(target.GetArea().width, 1280);
    target.SetViewport({640, 360, 640, 360, .25f, .5f});
    target.Apply();
    // The target takes a position and a size, the device the edges: left 640 / 2 = 320 and right
    // (640 + 640) / 2 = 640. The depth range is not scaled.
    EXPECT_EQ(device.GetViewport(), (device::Viewport{320, 180, 640, 360, .25f, .5f}));
}

TEST_F(TargetTest, ReportAndCountersCountSharedDepthOnce) {
    RenderTarget &lender = MakeTarget(image::PF_D24S8);
    manager.CreateShadowMapTarget("shadow")->ShareDepthSurface(lender.GetId());
    manager.CreateSurfaceTarget("surface", {.width = 32, .height = 32, .colorFormat = image::PF_A8R8G8B8});
    lender.ClearOnce();
    lender.UseWindowPixels(); // changes how its pixels are counted, but not how many there are

    utils::PerfSystem &profiler = utils::PerfSystem::Instance();
    profiler.BeginFrame();
    common::g_interfaces.perfSystem = &profiler;
    manager.UpdateMemoryCounters();
    common::g_interfaces.perfSystem = nullptr;
    constexpr int window = 640 * 480 * 4;
    // The lender's colours take 16 * 8 * 4 = 512 bytes and the surface 32 * 32 * 4 = 4096. The
    // shadow target has no colours to add, and the depth it borrows counts once, for another 512
    // below.
    EXPECT_EQ(profiler.GetCounter("VRam_RenderTarget")->GetValue().first, window + 512 + 4096);
    EXPECT_EQ(profiler.GetCounter("VRam_DepthStencil")->GetValue().first, window + 512);

    utils::XmlDoc doc;
    doc.CreateRoot("report");
    manager.WriteReport(doc);
    auto entry = [&](int index) { return doc.GetChild("RenderTargetMgr", index); };
    const auto all = {"name", "id", "type", "size", "width", "height", "clear_state", "depth_surface", "depth_format"};
    // One KB is 512 bytes of colour and 512 of depth. The borrower below lists the same depth with
    // its own half KB, although the counters do not add it again.
    EXPECT_EQ(Get(entry(0), all), "test|1|TEXTURE|1.000000 (KB)|16|8|2|1|D24S8");
    EXPECT_EQ(Get(entry(0), {"rt_tex"}), lender.GetTexture()->GetName());
    EXPECT_EQ(Get(entry(1), all), "shadow|2|shadowmap_target|0.500000 (KB)|16|8|0|1|D24S8");
    EXPECT_EQ(Get(entry(2), {"type", "format", "depth_surface", "depth_format"}), "SURFACE|A8R8G8B8|0|0");
    EXPECT_EQ(Get(entry(3), {"name", "id", "type"}), "backbuffer|255|BACKBUFFER");
    EXPECT_EQ(Get(entry(4), {"name", "depth_surface", "format"}), "-|1|D24S8");
    EXPECT_FALSE(entry(5));
}

TEST_F(TargetTest, ACommandListClearsEverythingOrNothing) {
    RenderCommand list;
    auto run = [&] {
        device.calls.clear();
        list.Execute();
        return device.calls;
    };
    EXPECT_THAT(run(), ElementsAre());
    list.SetClearColor(true, 0xffff0000);
    list.SetClearDepth(true, 1);
    list.SetClearStencil(true, 9);
    // Turns the depth clear off but still stores the value. The flags fall from 7 to 5, and 0.5 is
    // passed on in place of 1.
    list.SetClearDepth(false, .5f);
    // A rectangle without height does not count as one, so the whole target is cleared. With a
    // real rectangle the list clears nothing, yet still reports that it has a clear.
    list.SetClearRect(1, 2, 10, 0);
    EXPECT_THAT(run(), ElementsAre("Clear 5 ffff0000 0.5 9"));
    list.SetClearRect(1, 2, 10, 10);
    EXPECT_THAT(run(), ElementsAre());
    EXPECT_TRUE(list.HasClear());

    list.SetViewport({0, 0, 1280, 720});
    utils::XmlDoc doc;
    doc.CreateRoot("report");
    list.WriteReport(doc);
    EXPECT_EQ(Get(doc.GetChild("RenderCommandList", 0), {"flag", "color", "depth", "stencil", "pos", "size"}),
              "5|255,255,0,0|0.500000|9|1,2|10,10");
    EXPECT_EQ(Get(doc.GetChild("RenderCommandList", 1), {"pos", "size", "zrange"}), "0,0|1280,720|0.000000,1.000000");
    list.ClearCommands();
    EXPECT_FALSE(list.HasClear());
}

} // namespace
} // namespace kivo::render
