// Every state must have the same effect on Direct3D as on OpenGL.

#include "engine/fx/States.h"
#include "tests/engine/d3d9device/Rig.h"

#include <cstdlib>

namespace kivo::device {
namespace {

using namespace fx;
using States = std::vector<std::pair<uint32_t, uint32_t>>;
using Pixels = std::vector<Rgb>;

// Row by row from the top. Comparing the pixels of two pictures as lists lets a failure print
// them.
Pixels ToPixels(const Picture &picture) {
    Pixels pixels;
    for (uint32_t y = 0; y < picture.GetHeight(); ++y)
        for (uint32_t x = 0; x < picture.GetWidth(); ++x) pixels.emplace_back(picture.Argb(x, y), 2);
    return pixels;
}

// Draws each case on both devices. There must be at least `distinct` different pictures, otherwise the cases test too
// little.
void ExpectSamePictures(const std::vector<States> &cases, size_t distinct,
                        const std::function<void(Rig &, const States &)> &draw) {
    // OpenGL's pictures are at index 0 and Direct3D's at index 1, in the order of the cases.
    std::vector<Pixels> pictures[2];
    for (const Drawing drawing : {Drawing::AtOnce, Drawing::Direct3D9}) {
        Rig rig(drawing);
        for (const States &states : cases) {
            // All cases of a device share one rig, so the states of the case before must be
            // cleared.
            rig.gpu->ResetStates();
            pictures[drawing == Drawing::Direct3D9].push_back(ToPixels(rig.gpu.Show([&] { draw(rig, states); })));
        }
    }
    size_t found = 0;
    for (size_t index = 0; index < cases.size(); ++index) {
        EXPECT_EQ(pictures[1][index], pictures[0][index]) << testing::PrintToString(cases[index]);
        // Counts a picture only where it appears first. For the pictures A, B, A this adds 1, 1
        // and 0, which makes two different ones.
        found += std::ranges::find(pictures[0], pictures[0][index]) == pictures[0].begin() + ptrdiff_t(index);
    }
    // A state that both devices ignored would pass the comparison above. This check notices it,
    // because its cases would all look the same.
    EXPECT_GE(found, distinct);
}

void Apply(Rig &rig, const States &states) {
    for (const auto &[id, value] : states) rig.gpu->ApplyRenderState(id, value);
}

// Adds a case for each value of a state.
void AddCases(std::vector<States> &cases, const States &others, uint32_t id, std::initializer_list<uint32_t> values) {
    // The value is added behind the other states and so is applied last. It replaces a value that
    // the others give for the same state, as the stencil test does with RS_StencilPassOp.
    for (const uint32_t value : values) cases.emplace_back(others).emplace_back(id, value);
}

TEST(D3D9States, DepthCullingAndMasks) {
    std::vector<States> cases{{{RS_ZTest, 0}}, {{RS_ZWritable, 0}}, {{RS_ScissorTest, 1}}};
    AddCases(cases, {}, RS_ZFunc, {0, 1, 2, 3, 4, 5, 6, 7});
    // State values are 32-bit integers, so floats are passed as their bits.
    AddCases(cases, {}, RS_ZOffsetUnit, {std::bit_cast<uint32_t>(0.1f), std::bit_cast<uint32_t>(-0.3f)});
    AddCases(cases, {}, RS_ColorWriteMask, {1, 2, 4});
    AddCases(cases, {}, RS_CullMode, {CullNone, CullFront});
    AddCases(cases, {{RS_FrontFace, FrontFaceCW}}, RS_CullMode, {CullNone, CullFront, CullBack});
    ExpectSamePictures(cases, 16, [](Rig &rig, const States &states) {
        // Fills the window with gray at depth 0.5. The three quads below are nearer, equally far
        // and farther away, so each comparison function lets a different set of them through.
        rig.Draw({.color = 0xff404040});
        Apply(rig, states);
        rig.gpu->SetScissor({2, 1, 11, 3});
        rig.Draw({-1, 1, -0.5f, 0, 0.25f, kWhite});
        rig.Draw({-0.5f, 1, 0, 0, 0.5f, kGreen});
        rig.Draw({0, 1, 0.5f, 0, 0.75f, kBlue});
        rig.Draw({1, 0, 0, -1, 0.25f, kRed}); // clockwise
        // The last quad lies at 0.4 over the lower part of the white one. It is hidden if white
        // has written its depth of 0.25, and visible if the 0.5 of the gray quad is still there,
        // as with RS_ZWritable off.
        rig.gpu->ResetStates();
        rig.Draw({-1, 0.5f, -0.5f, 0, 0.4f, kRed}); // shows the depth that was written
    });
}

TEST(D3D9States, Blending) {
    std::vector<States> cases;
    // All four channels of the constant color differ, so a factor that reads the wrong channel
    // changes the picture. The cleared color and the drawn color below are chosen in the same way.
    const States on{{RS_Blend, 1}, {RS_BlendColor, 0x40c08020}};
    for (const uint32_t id : {RS_BlendSrcFactor, RS_BlendDstFactor})
        AddCases(cases, on, id, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11});
    AddCases(cases, on, RS_BlendSrcFactor, {FactorAlphaSaturate});
    AddCases(cases, on, RS_BlendOp, {1, 2, 3, 4});
    // Here only the alpha gets another factor or operation, which shows in the right half of the
    // picture alone.
    const States separate{{RS_Blend, 1}, {RS_BlendSeparateAlpha, 1}};
    for (const uint32_t id : {RS_BlendSrcAlphaFactor, RS_BlendDstAlphaFactor, RS_BlendAlphaOp})
        AddCases(cases, separate, id, {1});
    ExpectSamePictures(cases, 29, [](Rig &rig, const States &states) {
        // The window has no alpha.
        const Resource texture = Rig::MakeTargetTexture();
        rig.gpu->SetRenderTarget(Rig::TargetOf(texture));
        rig.gpu->Clear(ClearColor, math3d::Color32(0x30d06018), 1, 0);
        Apply(rig, states);
        rig.Draw({.color = 0x602090f0});
        // The texture must stop being the target before it is drawn from. The reset after it keeps
        // the tested blending out of the draw that shows the result.
        rig.gpu->SetRenderTarget(nullptr);
        rig.gpu->ResetStates();
        rig.DrawTexture(texture, "uv.x < 0.5 ? tex2D(picture, uv) : tex2D(picture, uv).aaaa");
    });
}

TEST(D3D9States, Stencil) {
    std::vector<States> cases;
    // Inverting changes the stencil wherever the test passes, which makes the result of each
    // comparison visible.
    const States on{{RS_StencilTest, 1}, {RS_StencilRef, 2}, {RS_StencilPassOp, StencilInvert}};
    AddCases(cases, on, RS_StencilFunc, {0, 1, 2, 3, 4, 5, 6, 7});
    AddCases(cases, on, RS_StencilPassOp, {0, 1, 2, 3, 4, 5, 6});
    AddCases(cases, on, RS_StencilWriteMask, {1});
    // The masks sort the prepared values differently: with 1, the value 2 looks like 0, and with
    // 2, it looks like 3.
    AddCases(cases, {{RS_StencilTest, 1}, {RS_StencilFunc, CmpEqual}, {RS_StencilFailOp, StencilIncr}}, RS_StencilMask,
             {1, 2});
    // The depth test rejects every pixel here, so it is the operation for a failed depth test that
    // writes the reference 1.
    AddCases(cases, {{RS_StencilTest, 1}, {RS_ZFunc, CmpNever}, {RS_StencilRef, 1}}, RS_StencilZFailOp,
             {StencilReplace});
    // Direct3D's back faces are those that run counter-clockwise.
    const States twoSided{{RS_FrontFace, FrontFaceCW},
                          {RS_CullMode, CullNone},
                          {RS_StencilTest, 1},
                          {RS_BackStencilTest, 1},
                          {RS_BackStencilPassOp, StencilIncr},
                          {RS_BackStencilFailOp, StencilDecr}};
    AddCases(cases, twoSided, RS_BackStencilFunc, {CmpAlways, CmpNever});
    ExpectSamePictures(cases, 17, [](Rig &rig, const States &states) {
        // Prepares four columns, each 4 pixels wide, with a stencil below, equal to and above the
        // reference 2, and with the maximum. At 0 and 255, operations that stop at the limit
        // differ from those that wrap around. The viewport limits each clear to its column: the
        // third one covers x from 8 to 12.
        for (int32_t column = 0; const uint32_t value : {0, 2, 3, 255}) {
            rig.gpu->SetViewport({4 * column, 0, 4 * column + 4, 8});
            rig.gpu->Clear(ClearStencil, math3d::Color32(0), 1, value);
            ++column;
        }
        // An empty viewport brings back the whole window.
        rig.gpu->SetViewport({});
        Apply(rig, states);
        // The top half runs counter-clockwise and the bottom half clockwise, so the two-sided
        // cases use both sets of stencil states. Both quads are black, since only the stencil they
        // leave matters.
        rig.Draw({.bottom = 0, .color = 0});
        rig.Draw({1, 0, -1, -1, 0.5f, 0}); // clockwise
        // The stencil's lower bits become colors.
        rig.gpu->ResetStates();
        // These states replace the tested ones, so reading the stencil back works alike for every
        // case.
        Apply(rig, {{RS_ZTest, 0}, {RS_StencilTest, 1}, {RS_StencilFunc, CmpNotEqual}});
        // Each pass looks at one bit and writes one color channel. A stencil of 3 passes for the
        // bits 1 and 2 but not for 4, and so lights two channels.
        for (uint32_t bit = 1; bit <= 4; bit *= 2) {
            Apply(rig, {{RS_StencilMask, bit}, {RS_ColorWriteMask, bit}});
            rig.Draw(Rig::Quad{});
        }
    });
}

TEST(D3D9States, Samplers) {
    std::vector<States> cases;
    for (const uint32_t id : {SS_AddressU, SS_AddressV})
        AddCases(cases, {{SS_BorderColor, 0xff8040c0}}, id, {0, 1, 2, 3});
    AddCases(cases, {}, SS_MagFilter, {FilterNearest});
    // Without the bias, the texture is magnified, as a texel covers 4 x 2 pixels, and the filters
    // for smaller levels would have nothing to do. The bias moves the choice toward the second
    // level.
    const States far{{SS_LodBias, std::bit_cast<uint32_t>(2.75f)}};
    AddCases(cases, far, SS_MipFilter, {FilterNearest, FilterLinear, FilterNone});
    // With mipmaps off, the bias still makes the device use the filter for minification, now on
    // the largest level.
    AddCases(cases, {far[0], {SS_MipFilter, FilterNone}}, SS_MinFilter, {FilterNearest});
    ExpectSamePictures(cases, 9, [](Rig &rig, const States &states) {
        // The coordinates run from -0.5 to 1.5, so a border around the texture shows what each
        // address mode does outside of it.
        const auto effect = rig.Fill("tex2D(picture0, uv * 2 - 0.5)", "uniform sampler2D picture0;");
        rig.gpu->SetTexture(0, Rig::MakeTexture({Rig::MakeSurface(2, 2, {kRed, kGreen, kBlue, kWhite}),
                                                 Rig::MakeSurface(1, 1, {0xff808000})}));
        for (const auto &[id, value] : states) rig.gpu->ApplySamplerState(0, id, value);
        rig.Draw(*effect);
    });
}

TEST(D3D9States, TwoUnitsSampleOneTextureDifferently) {
    ExpectSamePictures({{{SS_AddressU, AddressWrap}}, {{SS_AddressU, AddressMirror}}, {{SS_MagFilter, FilterLinear}}},
                       3, [](Rig &rig, const States &states) {
                           // The top half of the window uses unit 0 and the bottom half unit 1.
                           // The doubled coordinate passes 1 in the right half, where clamping,
                           // wrapping and mirroring give different rows of red and blue.
                           const auto effect = rig.Fill("uv.y < 0.5 ? tex2D(map0, uv * 2) : tex2D(map1, uv * 2)",
                                                        "uniform sampler2D map0; uniform sampler2D map1;");
                           const Resource texture = Rig::MakeTexture({Rig::MakeSurface(2, 1, {kRed, kBlue})});
                           // Both units get the same texture and the same states first.
                           for (const uint32_t unit : {0, 1}) {
                               rig.gpu->SetTexture(unit, texture);
                               rig.gpu->ApplySamplerState(unit, SS_MagFilter, FilterNearest);
                               rig.gpu->ApplySamplerState(unit, SS_AddressU, AddressClamp);
                           }
                           // Changes unit 0 only. If the states were kept with the texture instead
                           // of the unit, the bottom half would change too.
                           rig.gpu->ApplySamplerState(0, states[0].first, states[0].second);
                           rig.Draw(*effect);
                       });
}

// The units' states are the same, and the textures change places between two draws.
TEST(D3D9States, TopLevelViewsUseOnlyTheLargestLevel) {
    for (const Drawing drawing : {Drawing::AtOnce, Drawing::OnRenderThread, Drawing::Direct3D9}) {
        Rig rig(drawing);
        const auto effect = rig.Fill("uv.y < 0.5 ? tex2D(map0, uv) : tex2D(map1, uv)",
                                     "uniform sampler2D map0; uniform sampler2D map1;");
        const Resource texture = Rig::MakeTexture({Rig::MakeSurface(2, 2, {kRed}), Rig::MakeSurface(1, 1, {kBlue})});
        // The view belongs to the same texture, and is bound next to it below. The limit to one
        // level must therefore not reach the texture itself.
        const Resource view = Rig::Resources().CreateTopLevelView(texture);
        // The third round repeats the first, so states remembered from the swapped order would
        // show.
        for (const bool isViewFirst : {true, false, true})
            EXPECT_EQ(rig.Show([&] {
                rig.gpu->SetTexture(0, isViewFirst ? view : texture);
                rig.gpu->SetTexture(1, isViewFirst ? texture : view);
                // Such a large bias selects the smallest level there is: blue for the texture, but
                // red for the view, which has no other level.
                for (const uint32_t unit : {0, 1})
                    rig.gpu->ApplySamplerState(unit, SS_LodBias, std::bit_cast<uint32_t>(9.f));
                rig.Draw(*effect);
            }),
                      isViewFirst ? "rrrr bbbb" : "bbbb rrrr")
                << int(drawing);
    }
}

// In each pixel, there are eight texels side by side, and one from top to bottom. llvmpipe may not support anisotropy.
TEST(D3D9States, AnisotropyKeepsTexturesSharp) {
    // If the variable is not set, one picture is enough, and the test only checks that both
    // devices agree.
    const size_t distinct = std::getenv("GALLIUM_DRIVER") ? 2 : 1;
    ExpectSamePictures({{{SS_Anisotropy, 0}}, {{SS_Anisotropy, 15}}}, distinct, [](Rig &rig, const States &states) {
        const auto effect = rig.Fill("tex2D(picture0, uv)", "uniform sampler2D picture0;");
        std::vector<std::shared_ptr<image::Mipmap>> levels;
        // The levels are 128 x 8, 64 x 4, 32 x 2, 16 x 1 and so on down to 1 x 1, and only the
        // largest is red. With 8 texels per pixel across, plain filtering picks the fourth level,
        // which is blue. Anisotropic filtering takes several samples side by side from larger
        // levels, which brings in red.
        for (uint32_t side = 128; side; side /= 2)
            levels.push_back(Rig::MakeSurface(side, std::max(side / 16, 1u), {side == 128 ? kRed : kBlue}));
        rig.gpu->SetTexture(0, Rig::MakeTexture(levels));
        for (const uint32_t filter : {SS_MinFilter, SS_MagFilter, SS_MipFilter})
            rig.gpu->ApplySamplerState(0, filter, FilterLinear);
        for (const auto &[id, value] : states) rig.gpu->ApplySamplerState(0, id, value);
        rig.Draw(*effect);
    });
}

// A row of pixels is directly below the horizon. Each of its pixels covers thousands of repetitions of the texture.
TEST(D3D9States, AnisotropyDoesNotSlowDownDraws) {
    for (const Drawing drawing : {Drawing::AtOnce, Drawing::Direct3D9}) {
        Rig rig(drawing);
        // The fourth row of pixels has its center at 3.5 / 8 = 0.4375. The divisor there is about
        // 0.00001, so the coordinate grows by about 25000 from one pixel to the next.
        const auto effect = rig.Fill("tex2D(picture0, uv * 4.0 / (uv.y - 0.43749))", "uniform sampler2D picture0;");
        // Both levels are red, so the expected picture does not depend on the level that is
        // chosen.
        const Resource texture = Rig::MakeTexture({Rig::MakeSurface(2, 2, {kRed}), Rig::MakeSurface(1, 1, {kRed})});
        EXPECT_EQ(rig.Show([&] {
            rig.gpu->SetTexture(0, texture);
            for (const uint32_t filter : {SS_MinFilter, SS_MagFilter, SS_MipFilter})
                rig.gpu->ApplySamplerState(0, filter, FilterLinear);
            rig.gpu->ApplySamplerState(0, SS_Anisotropy, 15);
            rig.Draw(*effect);
        }),
                  "rrrr rrrr");
    }
}

using D3D9StatesTest = RigTest;

TEST_F(D3D9StatesTest, DrawsWireframes) {
    const Picture picture = gpu.Show([&] {
        gpu->ApplyRenderState(RS_FillMode, FillLine);
        Draw({-0.75f, 0.75f, 0.75f, -0.75f});
    });
    // The quad covers 12 x 6 pixels. Its outline alone has 32, and the diagonal between the
    // triangles adds some. A filled quad would have 72 and miss the upper limit, and an empty
    // window the lower one.
    EXPECT_THAT(picture.Count(kWhite), testing::AllOf(testing::Gt(20), testing::Lt(12 * 6 - 10)));
}

TEST_F(D3D9StatesTest, LogsUnknownStatesOnceAndDraws) {
    // The first three calls are each answered with an error. The null texture for unit 16, one
    // past the last unit, must be ignored without a message.
    gpu->ApplyRenderState(35, 0);
    gpu->ApplySamplerState(16, 0, 0);
    gpu->ApplySamplerState(0, 9, 0);
    gpu->SetTexture(16, nullptr);
    EXPECT_EQ(Show([&] {
                  // All of these values are outside the known ones. RS_CullMode 3 is the exception
                  // in the log, as no message is expected for it.
                  Apply(*this, {{RS_ZFunc, 8},
                                {RS_StencilPassOp, 8},
                                {RS_BlendSrcFactor, 15},
                                {RS_BlendOp, 5},
                                {RS_FillMode, 2},
                                {RS_CullMode, 3}});
                  // Unit 15 is the last valid one, so the errors are about the values and not the
                  // unit.
                  gpu->ApplySamplerState(15, SS_MinFilter, 3);
                  gpu->ApplySamplerState(15, SS_AddressW, 4);
                  Draw({.right = 0, .color = kRed});
                  // Runs clockwise, unlike the red quad. Both must appear, so the unknown cull
                  // mode may hide neither direction.
                  Draw({.left = 1, .right = 0, .color = kBlue});
              }),
              "rrbb rrbb");
    // Two draws were made with the bad values, but each message is expected once.
    EXPECT_EQ(TakeWarnings(), "[ERROR] [D3D9Device::ApplyRenderState]Unknown RenderState 35\n"
                              "[ERROR] [D3D9Device::ApplySamplerState]Sample index 16 exceeds max 16\n"
                              "[ERROR] [D3D9Device::ApplySamplerState]Unknown SampleState 9\n"
                              "[ERROR] Unknown Compare Func 8\n"
                              "[ERROR] Unknown stencil op 8\n"
                              "[ERROR] Unknown blend 15\n"
                              "[ERROR] Unknown blendop 5\n"
                              "[ERROR] Unkown fill mode 2\n"
                              "[ERROR] Unknown texture filter mode 3\n"
                              "[ERROR] Unknown texture address 4\n");
}

} // namespace
} // namespace kivo::device
