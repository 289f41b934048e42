/*
 * Draws flat shapes with effects that use no lights and compares single pixels, or a coarse grid
 * of letters, with colours worked out by hand. Each test picks a technique, sets its textures and
 * values, and takes a picture of 64 x 64 pixels through Studio. Values have to be set after the
 * technique is chosen, since Use replaces the parameter table. Most tests end by checking that
 * nothing was logged as a warning, and one checks that broken effects do warn, but only the first
 * time.
 */
#include "engine/render/effect/StatesCache.h"
#include "tests/assets/Studio.h"

namespace kivo::render {
namespace {

using tests::Rgb;

class UnlitEffects : public testing::Test, public Studio {
protected:
    UnlitEffects() {
        // Nearest filtering keeps the borders between texels sharp, so that small pictures give
        // pure colours when enlarged.
        states.SetSampler(0, StatesCache::Instance().GetSamplerStates({fx::FilterNearest, fx::FilterNearest}));
    }
    void UseByName(const char *name, const Macros &macros = {}) {
        Use(TechniqueMgr::Instance().CreateTechniqueByName(name, MakeMacroSet(macros).get(), false));
    }
    // A texture with one color, 0xAARRGGBB.
    static ITexture *Plain(uint32_t color) {
        return TextureMgr::Instance().GetDefaultTexture(color, TextureKind::Normal);
    }
};

TEST_F(UnlitEffects, SimpleTechniquesCombineConstantVertexAndTexture) {
    using enum SimpleColor;
    // As bytes this is 0xff8000 with alpha 0x80. The vertex colour below is 0x80ffff with alpha
    // 0x40.
    const Four constant{1, 0.5f, 0, 0.5f};
    Mesh wall = MakeWall();
    for (auto &vertex : wall.vertices) vertex.color = {128, 255, 255, 64};
    // Only TextureBlend shows the second texture: it mixes both in equal parts, so red is (0xff +
    // 0x20) / 2 = 0x90 and alpha (0xc0 + 0xff) / 2 = 0xe0.
    ITexture *const stages[] = {Plain(0xc0ff8040), Plain(0xff200000)};
    // Products treat 0xff as 1: ConstantTexture has green 0.5 * 0x80 = 0x40 and alpha 0.5 * 0xc0 =
    // 0x60. TextureOverVertex weights by the texture's alpha, 192 / 255 = 0.753: red is 0.753 *
    // 255 + 0.247 * 128 = 224 = 0xe0, while alpha stays that of the vertex. The last case keeps
    // the texture's colour but takes constant times vertex alpha, 0.5 * 0x40 = 0x20.
    const struct {
        SimpleColor mode;
        uint32_t rgb;
        uint32_t alpha;
    } cases[] = {
        {Constant, 0xff8000, 0x80},
        {SimpleColor::Vertex, 0x80ffff, 0x40},
        {Texture, 0xff8040, 0xc0},
        {ConstantTexture, 0xff4000, 0x60},
        {VertexTexture, 0x808040, 0x30},
        {VertexTextureGrey, 0x797979, 0x30},
        {VertexConstantAlpha, 0x80ffff, 0x20},
        {ConstantVertexAlpha, 0xff8000, 0x20},
        {TextureOverVertex, 0xe09f6f, 0x40},
        {TextureBlend, 0x904020, 0xe0},
        {WithSeparateAlpha(Texture), 0xff8040, 0x20},
    };
    // To make alpha visible, draw on white and multiply the background by the source's alpha.
    const StatesPtr alphaOnly = StatesCache::Instance().GetBlendStates({true, 0, fx::FactorZero, fx::FactorSrcAlpha});
    for (const auto &[mode, rgb, alpha] : cases) {
        SCOPED_TRACE(int(mode));
        Use(TechniqueMgr::Instance().GetSimpleTechnique(SimplePosition::World, mode));
        // Must follow Use, which has just replaced `values` with a new copy.
        values->SetVector4(ShaderSemantic::TFactor, constant.data());
        auto show = [&](const StatesPtr &blend) {
            states.Set(StateGroup::Blend, blend);
            return gpu.Show([&] {
                gpu->Clear(device::ClearColor, math3d::Color32(0xffffffff), 1, 0);
                technique->SetTextures(stages);
                Draw(Upload(wall));
            });
        };
        EXPECT_EQ(show(nullptr).At(8, 8), Rgb(rgb, 2));
        // The white background times the alpha gives a grey: alpha 0x80 becomes 0x808080.
        EXPECT_EQ(show(alphaOnly).At(8, 8), Rgb(alpha * 0x010101, 2));
    }
    EXPECT_EQ(GetWarnings(), "");
}

TEST_F(UnlitEffects, ScreenPositionsAreInPixels) {
    const TexturePtr picture = MakeTexture("rg bw");
    // Covers x from 32 to 64 and y from 0 to 32 in pixels, the upper right quarter of the window.
    const Mesh quarter = MakeGrid(1, [](Vertex &vertex, float u, float v) {
        vertex.position = {32 + 32 * u, 32 * v, 1};
    });
    auto show = [&](SimplePosition position) {
        Use(TechniqueMgr::Instance().GetSimpleTechnique(position, SimpleColor::Texture));
        // Maps pixels to the range from -1 to 1 and turns y around: x = 32 becomes 0, x = 64
        // becomes 1, and y = 0 becomes 1, the top.
        Set(ShaderSemantic::ViewportTrans,
            math3d::Matrix{{{2.f / 64, 0, 0, 0}, {0, -2.f / 64, 0, 0}, {0, 0, 1, 0}, {-1, 1, 0, 1}}});
        technique->SetTextures(std::array{picture.get()});
        return Show(quarter).Letters(4, 4);
    };
    EXPECT_EQ(show(SimplePosition::Screen), "..rg ..bw .... ....");
    // Only the rows of the texture change places. The shape stays in the same quarter.
    EXPECT_EQ(show(SimplePosition::ScreenFlippedV), "..bw ..rg .... ....");
}

TEST_F(UnlitEffects, TheBuiltInEffectNeedsNoLight) {
    UseByName("<ModelNormalTech>::TNoShader", {{"ALPHA_TEST_ENABLE", "TRUE"}});
    // All lights of the scene are black here, and no texture is set, yet the wall must be white.
    EXPECT_EQ(Show(MakeWall()).Letters(2, 2), "ww ww");
    values->SetTexture("Tex0", MakeTexture("r- bw").get());
    values->SetFloat("alphaRef", 0.5f);
    values->SetFloat("AlphaMtl", 0.25f);
    // Shows the colour times its alpha and drops the background. A transparent pixel that was
    // drawn would therefore be black, and only a rejected one leaves the green.
    states.Set(StateGroup::Blend,
               StatesCache::Instance().GetBlendStates({true, 0, fx::FactorSrcAlpha, fx::FactorZero}));
    const tests::Picture picture = gpu.Show([&] {
        gpu->Clear(device::ClearColor, math3d::Color32(0xff00ff00), 1, 0);
        Draw(Upload(MakeWall()));
    });
    // Red times AlphaMtl is 255 * 0.25 = 64 = 0x40. That alpha is below alphaRef, yet the pixel is
    // drawn, so the alpha test must not include AlphaMtl.
    EXPECT_EQ(picture.At(8, 8), Rgb(0x400000, 1));
    EXPECT_EQ(picture.At(56, 8), Rgb(0x00ff00));
    EXPECT_EQ(GetWarnings(), "");
}

TEST_F(UnlitEffects, VideosFillTheWindowAndKeepTheirAspectRatio) {
    UseByName("common/shader/video_prim.fx::TShader");
    technique->SetSlotTexture(ShaderSemantic::VideoTexture, MakeTexture("rgbw rgbw").get());
    EXPECT_EQ(Show(MakeWall()).Letters(4, 1), "rgbw");
    // The picture is twice as wide as high. In the square window only its middle half fits when
    // the shape is kept, so the outer columns r and w are cut off.
    Set(ShaderSemantic::VideoTextureInfo, Four{2, 1});
    EXPECT_EQ(Show(MakeWall()).Letters(4, 1), "ggbb");
}

TEST_F(UnlitEffects, ReportsFailuresOnceAndDrawsNothing) {
    // Only the pixel shader of this effect is broken. For the other name, missing.fx, no file is
    // written at all.
    folder.Write("bad.kfx",
                 "technique T { pass { VertexShader = \"bad.vs\" vs main; PixelShader = \"bad.ps\" ps main; } }");
    folder.Write("bad_gl.vs", "in vec4 position; void main() { gl_Position = position; }");
    folder.Write("bad_gl.ps", "no shader");
    for (const char *name : {"missing.fx::T", "bad.fx::T"}) {
        SCOPED_TRACE(name);
        // Draw something else first. The shaders of that draw must not be used for the broken technique.
        UseByName("<ModelNormalTech>::TNoShader");
        EXPECT_EQ(Show(MakeWall()).Count(0xffffff), 64u * 64);

        UseByName(name);
        EXPECT_EQ(Show(MakeWall()).Count(0), 64u * 64);
        EXPECT_NE(GetWarnings(), "");
        // Without this, the warning from the first use would still be there in the check after the
        // second.
        log.Clear();
        UseByName(name);
        EXPECT_EQ(Show(MakeWall()).Count(0), 64u * 64);
        EXPECT_EQ(GetWarnings(), "");
    }
}

TEST_F(UnlitEffects, TheBuiltInTexturesHaveAllLevels) {
    const ITexture *levels = TechniqueMgr::Instance().GetMipmapDebugTexture();
    EXPECT_EQ(levels->GetSurfaceSize(), (TextureSize{128, 128}));
    // Halving 128 down to 1 gives 128, 64, 32, 16, 8, 4, 2 and 1, which is eight levels.
    EXPECT_EQ(levels->GetSurfaceMipLevels(), 8);

    // The upper half of the window looks up and the lower half down.
    const auto sky = gpu.Compile({
        .vertex = "in vec4 position; out float y; void main() { gl_Position = position; y = position.y; }",
        .pixel = "uniform samplerCube sky0; in float y; out vec4 colour; void main() { colour = texture(sky0, vec3(0, "
                 "y, .1)); }",
    });
    // Goes around Studio's Draw and uses the compiled shaders directly, so no technique is needed.
    const tests::Picture picture = gpu.Show([&] {
        gpu->SetTexture(0, TextureMgr::Instance().GetEnvironmentTexture()->GetDeviceTexture());
        gpu.Use(*sky);
        gpu->Draw(Upload(MakeWall()));
    });
    // At the centre of the first pixel row y is about 0.98, so the direction is almost, but not
    // exactly, straight up. The last row is its mirror image.
    EXPECT_EQ(picture.At(32, 0), Rgb(0x4880d4, 12));
    EXPECT_EQ(picture.At(32, 63), Rgb(0x54514e, 12));
    EXPECT_EQ(GetWarnings(), "");
}

} // namespace
} // namespace kivo::render
