// Checks the pixels that render contexts draw on a real device.
#include "engine/render/FrameCounters.h"
#include "engine/render/effect/PendingShaders.h"
#include "engine/render/geometry/IInstanceInfo.h"
#include "engine/render/pipeline/RenderContext.h"
#include "engine/render/pipeline/RenderMethodEffect.h"
#include "tests/engine/render/pipeline/Stage.h"
#include "tests/support/BlockedLoader.h"
#include "tests/support/heap/HeapCalls.h"

#include <thread>

namespace kivo::render {
namespace {

// A picture has four cells next to each other, and Letters returns one letter for each: the
// colour, or a dot where it is black. Square places a unit square at a cell, with an optional
// distance and scale. White ambient light lets materials show their own colour. Contexts are
// numbered in the order of the Square calls.
class DrawTest : public testing::Test, protected Stage {
protected:
    DrawTest() { scene->SetEnvironment(&environment); }
    // A test also fails if it caused a warning, even when its pixels are right.
    void TearDown() override { EXPECT_EQ(GetWarnings(), ""); }
    ITexture *Plain(uint32_t color) { return renderer.GetDefaultTexture(color, TextureKind::Normal); }

    SceneEnvironment environment{.ambient = {1, 1, 1, 1}};
};

TEST_F(DrawTest, NearerObjectsHideOthers) {
    // Red has scale 2 and covers two cells. Green is nearer and hides it in the first, while blue
    // is farther away and stays hidden in the second.
    Square(kRed, 0, 20, 2);
    Square(kGreen, 0, 5);
    Square(kBlue, 1, 30);
    // These two lie just outside the planes at 1 and 100. Moved to 1.1 and 99 they appear.
    Square(kWhite, 2, 0.9f);
    Square(kWhite, 3, 101);
    EXPECT_EQ(Letters(), "gr..");
    contexts[3]->SetWorldMatrix(Place(2, 1.1f));
    contexts[4]->SetWorldMatrix(Place(3, 99));
    EXPECT_EQ(Letters(), "grww");
}

TEST_F(DrawTest, ClockwiseFacesAreFrontFaces) {
    Square(kRed, 0);
    // A negative scale reverses the order of the corners, so the square counts as a back face and
    // is culled, unless its context flips the mode or turns culling off.
    Square(kRed, 2, 10, -1); // mirrored
    Square(kGreen, 3, 10, -1).FlipCullMode();
    Square(kBlue, 4, 10, -1).SetCullMode(fx::CullNone);
    EXPECT_EQ(Letters(), "r.gb");
    // The second argument asks for wireframe. A cell has 16 by 16 pixels.
    contexts[0]->SetCullMode(fx::CullBack, true);
    EXPECT_LT(Show([&] { Queue(); }).Count(kRed), 80u); // of 256; only the edges are left
}

TEST_F(DrawTest, DrawsFromASharedBufferKeepTheirVertices) {
    Square(kRed, 0);
    Square(kGreen, 1);
    // The vertices from 4 on lie two cells further right. The empty range must draw nothing, blue
    // must appear in the third cell although it is placed at 0, and the last square must use the
    // first vertices again.
    Square(kWhite, 0).SetRange({.baseVertex = 4}); // an empty range
    Square(kBlue, 0).SetRange({.primitiveCount = 2, .baseVertex = 4});
    Square(kWhite, 3);
    EXPECT_EQ(Letters(), "rgbw");
}

TEST_F(DrawTest, StatesDoNotAffectTheNextDraw) {
    const BlendDesc add{.enable = true, .source = fx::FactorOne, .destination = fx::FactorOne};
    const DepthDesc always{.func = fx::CmpAlways};
    Square(kRed, 0, 10, 4);
    // Red lies under all four cells. Added green makes yellow there, and the next green must
    // replace red instead of adding to it. The first blue ignores depth and covers red from
    // behind; the second has to be hidden again.
    Square(kGreen, 0).SetBlendStates(&add);
    Square(kGreen, 1);
    Square(kBlue, 2, 50).SetDepthStates(&always);
    Square(kBlue, 3, 50);
    EXPECT_EQ(Letters(), "ygbr");
}

TEST_F(DrawTest, OneOfManyEqualContextsMayChange) {
    const DepthDesc never{.func = fx::CmpNever};
    const StencilDesc nowhere{.front = {.test = true, .func = fx::CmpNever}};
    const BlendDesc add{.enable = true, .source = fx::FactorOne, .destination = fx::FactorOne};
    const auto elsewhere = renderer.CreateCamera();
    // The letter is what the third cell shows after the change. Wherever green is not drawn, the
    // red behind it appears; added to red it gives yellow. Each undo has to bring back the
    // starting state, because the next change builds on it.
    const struct {
        char shown;
        std::function<void(IRenderContext &)> change, undo;
    } changes[] = {
        {'b', [](auto &it) { it.SetColor(kBlue); }, [](auto &it) { it.SetColor(kGreen); }},
        {'r', [&](auto &it) { it.SetDepthStates(&never); }, [](auto &it) { it.SetDepthStates(nullptr); }},
        {'r', [&](auto &it) { it.SetStencilStates(&nowhere); }, [](auto &it) { it.SetStencilStates(nullptr); }},
        {'y', [&](auto &it) { it.SetBlendStates(&add); }, [](auto &it) { it.SetBlendStates(nullptr); }},
        {'r', [](auto &it) { it.SetCullMode(fx::CullFront); }, [](auto &it) { it.SetCullMode(fx::CullBack); }},
        {'r', [](auto &it) { it.SetDepthBias(1000); }, [](auto &it) { it.SetDepthBias(0); }},
        {'r', [&](auto &it) { it.SetCamera(elsewhere.get()); }, [](auto &it) { it.SetCamera(nullptr); }},
        {'r', [](auto &it) { it.SetSortLayer(layer::Gui); }, [](auto &it) { it.SetSortLayer(layer::Opaque); }},
    };
    // The four squares share one material and the same states, so nothing separates them until one
    // is changed. The change must then affect that square and not its neighbours.
    const MaterialPtr material = renderer.CreateMaterialFromTechnique(
        *renderer.GetSimpleTechnique(SimplePosition::World, SimpleColor::Constant));
    Square(kRed, 0, 50, 4).SetSortLayer(layer::Background);
    for (float x : {0, 1, 2, 3}) Square(material, x).SetColor(kGreen);
    EXPECT_EQ(Letters(), "gggg");
    for (const auto &[shown, change, undo] : changes) {
        // The letter is the first member, so the distance in bytes divided by the size of an entry
        // gives its index.
        const size_t number = size_t(&shown - &changes[0].shown) / sizeof changes[0];
        // Context 0 is the red background, so number 3 is the green square in the third cell.
        change(*contexts[3]);
        EXPECT_EQ(Letters(), std::string("gg") + shown + 'g') << number;
        undo(*contexts[3]);
        EXPECT_EQ(Letters(), "gggg") << number;
    }
}

TEST_F(DrawTest, AppliesStencilAndDepthBias) {
    const StencilDesc mark{.front = {.test = true, .passOp = fx::StencilReplace}};
    const StencilDesc inside{.front = {.test = true, .func = fx::CmpEqual}};
    // Marks the first cell with 1 and the second with 2. The wide green square is nearer than both
    // but passes only where the stencil holds its reference of 2.
    for (uint32_t reference : {1, 2}) {
        Square(kRed, float(reference - 1), 20).SetStencilStates(&mark);
        contexts.back()->SetStencilRef(reference);
    }
    Square(kGreen, 0, 10, 4).SetStencilStates(&inside);
    contexts.back()->SetStencilRef(2);
    Square(kBlue, 3);
    // At the same distance as blue, the bias pushes white behind it.
    Square(kWhite, 3).SetDepthBias(1000);
    EXPECT_EQ(Letters(), "rg.b");
}

TEST_F(DrawTest, PassesDoNotAffectOtherDraws) {
    // The second pass adds the same colour to the first. With 0x80 of red, one pass gives half red
    // and both together give full red. If its blending stayed on, the green square would mix with
    // the blue background.
    folder.Write("two.kfx",
                 "matrix4 toClip : WorldViewProjection; float4 factor : TFactor;"
                 "technique TShader {"
                 "  pass { VertexShader = \"two.vs\" vs_3_0 main; PixelShader = \"two.ps\" ps_3_0 main; }"
                 "  pass { RS_Blend = true; RS_BlendSrcFactor = FactorOne; RS_BlendDstFactor = FactorOne;"
                 "         VertexShader = \"two.vs\" vs_3_0 main; PixelShader = \"two.ps\" ps_3_0 main; } }");
    // The vertex shader changes depth from the 0 to 1 of Direct3D to the -1 to 1 of OpenGL.
    folder.Write("two_gl.vs", "uniform mat4 toClip; in vec3 position; void main() {"
                              "gl_Position = toClip * vec4(position, 1); gl_Position.z = 2 * gl_Position.z - 1; }");
    folder.Write("two_gl.ps", "uniform vec4 factor; out vec4 colour; void main() { colour = factor; }");
    environment.background = kBlue;
    for (float x : {0, 1}) Square(0xff800000, x).SetTechnique(renderer.CreateTechniqueByName("two.fx::TShader").get());
    Square(kGreen, 2);
    EXPECT_EQ(Letters(), "rrgb");
}

TEST_F(DrawTest, StagesHaveTheirOwnTextureSamplerAndMatrix) {
    WritePicture("flag.png", "rrgg rrgg");
    const TexturePtr flag = renderer.CreateTexture("flag.png"),
                     right = renderer.CreateTextureClip("flag.png", {0.6f, 0, 0.9f, 1});
    const TechniquePtr textured = renderer.GetSimpleTechnique(SimplePosition::World, SimpleColor::Texture);
    // The first column gives u = 1.25 for the whole square. Clamped, that reads the green right
    // edge; repeated, it becomes 0.25, which is red.
    const math3d::Matrix beyond{{{0, 0, 0, 0}, {0, 1, 0, 0}, {1.25f, 0, 1, 0}, {0, 0, 0, 1}}}; // u is 1.25
    for (ITexture *texture : {flag.get(), flag.get(), right.get(), Plain(kBlue)}) {
        // The number of contexts so far is also the next free cell.
        Square(kWhite, float(contexts.size())).SetTechnique(textured.get());
        contexts.back()->SetTexture(0, texture);
    }
    const SamplerDesc clamped{.addressU = fx::AddressClamp};
    // Only the first context clamps, although the second has the same texture and matrix. The
    // third must read its own part of the picture, from 0.6 to 0.9, without that matrix.
    contexts[0]->SetSamplerStates(0, &clamped);
    contexts[0]->SetMatrixSlot(0, &beyond);
    contexts[1]->SetMatrixSlot(0, &beyond);
    EXPECT_EQ(Letters(), "grgb");
}

TEST_F(DrawTest, LightsAndValuesDoNotAffectTheNextDraw) {
    environment.ambient = {0, 0, 1, 1};
    const auto sun = renderer.CreateLight(LightType::Directional);
    // Blue ambient and yellow sunlight together make white, so a white surface that misses the sun
    // shows blue.
    sun->SetDiffuse({1, 1, 0, 1});
    sun->SetDirection({0, 0, 1});
    scene->GetLightUsage().AddLight(sun.get());
    const MaterialPtr white = Surface(kWhite), red = Surface(kRed);
    Square(white, 0).SetLightUsage(&scene->GetLightUsage());
    Square(white, 1);
    Square(red, 2).SetLightUsage(&scene->GetLightUsage());
    // This square has the technique of the white material but not the material itself. It must
    // take neither the red nor the sun from the square before it.
    Square(kWhite, 3).SetTechnique(white->GetTechnique());
    for (const auto &context : contexts) context->SetSortLayer(layer::AlphaTest); // draw them in this order
    EXPECT_EQ(Letters(), "wbrb");
}

TEST_F(DrawTest, TheModeOfTheMaterialOverridesContextStates) {
    const DepthDesc never{.func = fx::CmpNever};
    const MaterialPtr added = Surface(kGreen), cut = Surface(kWhite, {{"ALPHA_TEST_ENABLE", "TRUE"}});
    added->SetTransparentMode(TransparentMode::BlendAdd);
    cut->SetTransparentMode(TransparentMode::AlphaTest);
    // The texture has an alpha of 128. It fails against 200, so red shows through, and passes
    // against 100, which also proves that the clone has its own reference.
    cut->SetTexture("Tex0", Plain(0x800000ff));
    cut->SetAlphaRef(200);
    const MaterialPtr kept = renderer.CloneMaterial(*cut);
    kept->SetAlphaRef(100);
    Square(kRed, 0, 20, 4).SetSortLayer(layer::Background);
    // A depth test that fails would hide this square, but the blend mode of the material replaces
    // it, and green is added to red.
    Square(added, 0).SetDepthStates(&never);
    Square(cut, 1);
    Square(kept, 2);
    EXPECT_EQ(Letters(), "yrbr");
}

TEST_F(DrawTest, ContextsCanHaveTheirOwnCamera) {
    math3d::Matrix shake;
    shake.MakeTranslation(1, 0, 0);
    // The shake moves red one cell to the right. Green does not follow the camera and stays in the
    // first cell.
    camera->SetPreViewMatrix(shake);
    const auto other = renderer.CreateCamera();
    other->SetOrtho(4, 1, 1, 100);
    // This camera is centred on x = -1 and sees -3 to 1, so the square at 0 lands in its last
    // cell. It has no shake of its own.
    other->SetWorldMatrix({{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {-1, 0.5f, 0, 1}}});
    Square(kRed, 0);
    Square(kGreen, 0).SetAffectByCamera(false);
    Square(kBlue, 0).SetCamera(other.get());
    EXPECT_EQ(Letters(), "gr.b");
}

// The stage's square is bound to the second of two bones.
std::array<float, 16> BonesShiftedBy(float x) { return {0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1, x, 0, 0, 1}; }

TEST_F(DrawTest, BonesMoveVertices) {
    // A bone takes two rows of four floats, and the shift is in the second of them. The four rows
    // therefore hold two bones.
    const auto one = BonesShiftedBy(1), three = BonesShiftedBy(3);
    IRenderContext &square = Square(Surface(kGreen, {{"GPU_SKIN_ENABLE", "TRUE"}}), 0);
    square.GetGeometry().SetSkinConst(one.data(), 4);
    EXPECT_EQ(Letters(), ".g..");
    // The first instance brings its own bones and moves from 0 to 3. The second has none and uses
    // those of the geometry: -1 + 1 = 0.
    const InstanceRecord records[] = {{.world = Place(0), .bones = three.data()}, {.world = Place(-1)}};
    EXPECT_EQ(Show([&] { Queue(), square.SetInstances(records); }).Letters(4, 1), "g..g");
}

TEST_F(DrawTest, DrawsOfOneMaterialKeepTheirOwnBones) {
    // Without ambient light, the colour comes from the light cube of each context alone. Red in
    // the second cell and green in the last show that neither bones nor light passed from one draw
    // to the other.
    environment.ambient = {};
    const auto one = BonesShiftedBy(1), three = BonesShiftedBy(3);
    const MaterialPtr material = Surface(kWhite, {{"GPU_SKIN_ENABLE", "TRUE"}, {"DYNAMIC_GI_ENABLE", "TRUE"}});
    for (const auto *bones : {&one, &three}) {
        Square(material, 0).GetGeometry().SetSkinConst(bones->data(), 4);
        AmbientCube light{};
        // This is the side of the cube that lights the square; the other sides stay dark.
        light[5] = bones == &one ? math3d::Vector3{1, 0, 0} : math3d::Vector3{0, 1, 0};
        contexts.back()->SetDynamicGi(light);
    }
    EXPECT_EQ(Letters(), ".r.g");
}

TEST_F(DrawTest, InstancesUseTheirPartOfTheLightMap) {
    WritePicture("map.png", "rrgg rrgg");
    const TexturePtr map = renderer.CreateTexture("map.png");
    // The first two read the red and the green half of one map. The third scales a white map to
    // magenta, and the last has no map and falls back to the material's blue one.
    const InstanceRecord records[] = {
        {.world = Place(0), .lightMapRect = {0.2f, 0, 0.3f, 1}, .lightMap = map.get()},
        {.world = Place(1), .lightMapRect = {0.7f, 0, 0.8f, 1}, .lightMap = map.get()},
        {.world = Place(2), .lightMapScale = {1, 0, 2}, .lightMap = Plain(kWhite)},
        {.world = Place(3)},
    };
    for (bool atOnce : {false, true}) {
        const MaterialPtr material =
            Surface(kWhite, {{"LIGHT_MAP_ENABLE", "TRUE"},
                             {"INSTANCE_TYPE", atOnce ? "INSTANCE_TYPE_PRS_LM" : "INSTANCE_TYPE_NONE"}});
        material->SetTexture("TexLightMap", Plain(kBlue));
        contexts.clear();
        // Placed outside the picture, so a draw at the square's own place would not be seen. The
        // instances replace that place.
        IRenderContext &square = Square(material, 9);
        square.SetDrawCountKind(2);
        const Picture picture = Show([&] {
            EXPECT_EQ(square.SetInstances(records), atOnce);
            Queue();
        });
        EXPECT_EQ(picture.Letters(4, 1), "rgmb") << atOnce;
        // Drawn at once, the first two instances share a call because they have the same map; the
        // other two need one each. SetInstances tells whether the material supports this.
        EXPECT_EQ(renderer.GetDrawCount(2), atOnce ? 3 : 4);
        EXPECT_EQ(g_frameCounters.drawCalls, atOnce ? 3 : 4);
    }
}

TEST_F(DrawTest, InstancesLastForOneFrame) {
    const MaterialPtr material = Surface(kWhite, {{"LIGHT_MAP_ENABLE", "TRUE"}});
    material->SetTexture("TexLightMap", Plain(kBlue));
    IRenderContext &square = Square(material, 3);
    Square(material, 2);
    const InstanceRecord record{.world = Place(0), .lightMapScale = {2, 0, 0}, .lightMap = Plain(kWhite)};
    // The instance replaces the square's own place in the last cell for this frame. In the next
    // one the square is back there with the material's map.
    EXPECT_EQ(Show([&] { Queue(), square.SetInstances({&record, 1}); }).Letters(4, 1), "r.b.");
    EXPECT_EQ(Letters(), "..bb");
    // Instances that were set but not queued must expire as well, or they would appear in the next
    // frame.
    Show([&] { square.SetInstances({&record, 1}); }); // set for this frame, but not drawn
    EXPECT_EQ(Letters(), "..bb");
}

TEST_F(DrawTest, ContextsAcceptInstanceStreams) {
    IRenderContext &square = Square(Surface(kRed, {{"INSTANCE_TYPE", "INSTANCE_TYPE_PRS"}}), 0);
    const Picture picture = Show([&] {
        // An instance is three groups of four floats, one for each resulting coordinate, with the
        // shift as the last of the four. The squares land at 1 and 3, at distance 10.
        const float columns[2][12] = {{1, 0, 0, 1, 0, 1, 0, 0, 0, 0, 1, 10}, {1, 0, 0, 3, 0, 1, 0, 0, 0, 0, 1, 10}};
        IInstanceInfo *instances = renderer.GetInstanceInfo(true);
        instances->SetLayoutVariant(InstanceLayout::Transform);
        // AddStream returns the memory to fill, here for 2 instances of 48 bytes.
        std::memcpy(instances->AddStream(kFirstInstanceStream, sizeof columns[0], 2), columns, sizeof columns);
        renderer.AddRenderStep(StepType::Forward, kBackBuffer, scene.get());
        scene->AddRenderContextEx(square, instances, true);
    });
    EXPECT_EQ(picture.Letters(4, 1), ".r.r");
}

TEST_F(DrawTest, OtherPassesCanReplaceTheTechnique) {
    // Runs a function as a step of the frame. The function refers to local variables, so the frame
    // must be drawn before the test ends.
    struct Pass : ICustomStep {
        void Render() override { draw(); }
        std::function<void()> draw;
    };
    const MaterialPtr leaf = Surface(kWhite), own = Surface(kRed, {{"ALPHA_TEST_ENABLE", "TRUE"}});
    leaf->SetTransparentMode(TransparentMode::AlphaTest);
    leaf->SetTexture("Tex0", Plain(0x80ffffff));
    const float glow[] = {0, 1, 0, 0};
    own->GetParamTable()->SetVector4(ShaderSemantic::EmissiveMtl, glow);
    const RenderGeometry &geometry = static_cast<RenderContext &>(Square(leaf, 0)).GetGeometry();
    const auto pass = std::make_shared<Pass>();
    pass->draw = [&] {
        // The order matters: technique, then parameters, then the draws, and EndDraw to finish.
        RenderMethodEffect &method = RenderMethodEffect::Instance();
        method.SetTechnique(own->GetTechnique());
        method.ApplyParamTable(*own->GetParamTable());
        // The green comes from the parameters of own, but the alpha test uses the texture and the
        // reference of leaf. Its alpha of 128 passes 100 and 120 and fails 200. The reference
        // changes between draws, so it has to be read for each of them.
        for (auto [x, reference] : {std::pair(1.f, 100), {2.f, 200}, {3.f, 120}}) {
            leaf->SetAlphaRef(uint8_t(reference));
            method.DrawGeometry(geometry, {Place(x), camera.get()});
        }
        method.EndDraw();
    };
    EXPECT_EQ(Show([&] { renderer.AddCustomStep(pass); }).Letters(4, 1), ".g.g");
}

TEST_F(DrawTest, DebugModesShowColorsLightAndMipmaps) {
    environment.ambient = {0, 1, 0, 1};
    const MaterialPtr red = Surface(kRed);
    Square(red, 0);
    // Red under green light is black.
    EXPECT_EQ(Letters(), "....");
    renderer.SetDebugMode(DebugMode::Material);
    Square(Surface(kBlue), 1); // created while the mode is on
    Square(renderer.CreateMaterialFromTechnique(*renderer.CreateTechniqueByName("common\\shader\\model.fx::TShader")),
           3);
    EXPECT_EQ(Letters(), "rb.w");
    // Shows the light without the surface, so the squares have the green of the ambient light
    // whatever their material is.
    renderer.SetDebugMode(DebugMode::Lighting);
    EXPECT_EQ(Letters(), "gg.g");
    // An unknown mode is kept as a number, and the picture stays as it was.
    renderer.SetDebugMode(DebugMode(7));
    EXPECT_EQ(renderer.GetDebugMode(), DebugMode(7));
    EXPECT_EQ(Letters(), "gg.g");
    renderer.SetDebugMode(DebugMode::Batching);
    const Picture hues = Show([&] { Queue(); });
    // These pixels are the middles of the first two cells, whose squares have different materials.
    EXPECT_NE(hues.At(8, 8), hues.At(24, 8));
    renderer.SetDebugMode(DebugMode::None);
    // Leaving the modes must bring back the normal shaders, also for the materials created
    // meanwhile: blue under green light is black and white is green.
    EXPECT_EQ(Letters(), "...g");

    environment.ambient = {1, 1, 1, 1};
    Square(Surface(kWhite), 2);
    renderer.SetDebugMode(DebugMode::Mipmaps);
    EXPECT_NE(Letters()[2], 'w');
    renderer.SetDebugMode(DebugMode::None);
    EXPECT_EQ(Letters(), "rbww");
}

TEST_F(DrawTest, ASteadyFrameAllocatesNothing) {
    const auto sun = renderer.CreateLight(LightType::Directional);
    scene->GetLightUsage().AddLight(sun.get());
    const MaterialPtr materials[] = {Surface(kRed), Surface(kGreen, {{"ALPHA_TEST_ENABLE", "TRUE"}})};
    for (int i = 0; i < 100; ++i) Square(materials[i % 2], 0).SetLightUsage(&scene->GetLightUsage());
    IRenderContext &instanced = Square(Surface(kBlue, {{"INSTANCE_TYPE", "INSTANCE_TYPE_PRS"}}), 0);
    const InstanceRecord records[] = {{Place(1)}, {Place(2)}};
    size_t calls = 0;
    // The count is overwritten each time, so just the last frame matters. The earlier ones may
    // allocate while buffers grow to their size.
    for (int frame = 0; frame < 6; ++frame) {
        const size_t before = tests::heapCalls;
        renderer.UpdateFrameTime();
        renderer.BeginFrame();
        instanced.SetInstances(records);
        Queue();
        renderer.AddRenderStep(StepType::UI, kBackBuffer, nullptr);
        renderer.Render();
        renderer.FinishFrame();
        renderer.EndRender();
        calls = tests::heapCalls - before;
    }
    // 100 squares, and one draw for both instances.
    EXPECT_EQ(renderer.GetDrawCount(0), 101);
    EXPECT_EQ(calls, 0u);
}

// Two red squares are drawn first, so the contexts in the first two cells are already known when
// the loader is blocked. The materials set afterwards need shaders that cannot arrive until
// blockedLoader is reset.
class ShaderWaitTest : public DrawTest {
protected:
    ShaderWaitTest() {
        for (float x : {0, 1}) Square(Surface(kRed), x);
        EXPECT_EQ(Letters(), "rr..");
        ShaderTask::Instance().SetEnabled(true);
        blockedLoader.emplace();
        // Three materials that need new shaders: another variant, a variant with bones, and a new material.
        contexts[0]->SetMaterial(Surface(kGreen, {{"DYNAMIC_GI_ENABLE", "TRUE"}}).get());
        contexts[1]->SetMaterial(Surface(kGreen, {{"GPU_SKIN_ENABLE", "TRUE"}}).get());
        contexts[1]->GetGeometry().SetSkinConst(bones[0].data(), uint32_t(bones.size()));
        Square(Surface(kBlue, {{"MAX_BONE_UNIFORM_COUNT", "MAX_BONE_UNIFORM_COUNT_60"}}), 2);
    }

    const std::array<std::array<float, 4>, 4> bones{{{0, 0, 0, 1}, {0, 0, 0, 1}, {0, 0, 0, 1}, {0, 0, 0, 1}}};
    std::optional<tests::BlockedLoader> blockedLoader;
};

TEST_F(ShaderWaitTest, MissingShadersDelayOnlyNewObjects) {
    // The first square can be shown at once in its new green, while the one with bones and the new
    // blue one stay out of the picture.
    EXPECT_EQ(Letters(), "g...");
    EXPECT_TRUE(PendingShaders::Exist());
    // Unblocks the loader. Its results then have to be taken in until nothing is pending, and the
    // next frame must be complete.
    blockedLoader.reset();
    while (PendingShaders::Exist()) loader.WaitIdle(1);
    EXPECT_EQ(Letters(), "ggb.");
}

TEST_F(DrawTest, TheFirstFrameWaitsForItsShaders) {
    ShaderTask::Instance().SetEnabled(true);
    // Stays blocked until the test ends, so the square can only appear if the frame gets its
    // shader without the loader.
    const tests::BlockedLoader blockedLoader;
    Square(Surface(kGreen, {{"DYNAMIC_GI_ENABLE", "TRUE"}}), 0);
    EXPECT_EQ(Letters(), "g...");
}

TEST_F(ShaderWaitTest, ScreenshotsWaitForAllShaders) {
    const auto pixels = std::make_shared<ScreenPixels>();
    pixels->size = {4, 1};
    // Asked for before the frame. The frame that is saved must be complete, although the loader is
    // still blocked.
    EXPECT_TRUE(renderer.SaveScreenToArray(pixels, common::AsyncPriority::High, nullptr));
    EXPECT_EQ(Letters(), "ggb.");
}

TEST_F(ShaderWaitTest, ObjectsAppearAfterASecondAtTheLatest) {
    // This frame starts the waiting time. After a second the frames compile the shaders
    // themselves, so the loader can stay blocked: the first is still incomplete, and the third
    // shows all squares.
    DrawFrame();
    std::this_thread::sleep_for(std::chrono::seconds(1));
    EXPECT_NE(Letters(), "ggb."); // each frame compiles one shader
    DrawFrame();
    EXPECT_EQ(Letters(), "ggb.");
}

} // namespace
} // namespace kivo::render
