#include <set>

#include "engine/render/pipeline/ICameraBase.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/world/sfx/draw/GeometrySfxBase.h"
#include "tests/support/heap/HeapCalls.h"
#include "tests/support/world/SfxPictureStage.h"

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Vector3;

using Sprites = SfxPictureStage;

TEST_F(Sprites, HavePositionAndSize) {
    Play(Only(Sprite()), Cell(1, 1));
    Play(Only(Sprite({{"TextureRatio", 2.f}}, {Tint("ColorFrame", kRed)})), {3, 0, 4});
    Play(Only(Sprite({}, {Tint("ColorFrame", kBlue)})), {-4, -3, 4}).GetSpaceNode()->SetScale({2, 1, 1});
    const Picture picture = Run();
    EXPECT_EQ(picture.Letters(8, 4), "........ .w...r.. .....r.. .bb.....");
    EXPECT_EQ(picture.Count(kWhite), 16u * 16);
    EXPECT_EQ(picture.Count(kRed), 16u * 32);
}

TEST_F(Sprites, TexturesCanBeFlippedAndRotated) {
    const std::pair<XmlAttributes, const char *> cases[] = {
        {{}, "rg bw"},
        {{{"TextureFlip", true}}, "gr wb"},
        {{{"TextureClockRotate", 1.f}}, "br wg"},
        {{{"DirType", 2}, {"Direction", Xyz(0, 0, 1)}}, "rg bw"},
        {{{"DirType", 2}, {"Direction", Xyz(0, 0, -1)}}, "gr wb"}, // seen from behind
        {{{"DirType", 2}, {"Direction", Xyz(0, 0, 1)}, {"DirectionRotate", 90.f}}, "gw rb"},
        {{{"DirType", 2}, {"Direction", Xyz(0, 1, 0)}}, ".. .."},
    };
    for (auto [fields, square] : cases) {
        fields.insert({{"Texture", "corners.png"}, {"Radius", 2.f}});
        SfxGroup &effect = Play(Only(Sprite(fields)));
        EXPECT_EQ(Square(), square);
        Remove(effect);
    }
}

TEST_F(Sprites, RotateWithTheirTrack) {
    Play(Only(WithTrack(Sprite({{"Texture", "corners.png"}, {"Radius", 2.f}}),
                        {"TrackRotate", {{"TimeLen", 0.25f}, {"EndAngle", 90.f}, {"CycleType", 2}}})));
    Run(5);
    EXPECT_EQ(Square(), "br wg");
}

TEST_F(Sprites, CanHaveAnOutline) {
    Play(Only(Sprite({{"Texture", "corners.png"}, {"Radius", 2.f}},
                     {{"Texture_TexTrimInfo", {{"Vertices", "0,0 1,0 1,0.5 0,0.5"}}}})));
    EXPECT_EQ(Square(), "rg ..");
}

TEST_F(Sprites, CanFaceTheCameraOrHaveAFixedDirection) {
    const auto areaFrom = [&](const Vector3 &eye, XmlAttributes fields) {
        LookFrom(eye, {0, 1, 1});
        SfxGroup &effect = Play(Only(Sprite(std::move(fields))));
        const uint32_t area = Run().Count(kWhite);
        Remove(effect);
        return area;
    };
    const Vector3 above = {0, 4, 4};
    EXPECT_EQ(areaFrom(above, {}), 256u);
    EXPECT_EQ(areaFrom(above, {{"DirType", 1}}), 0u);
    EXPECT_EQ(areaFrom(above, {{"IsDecal", true}}), 256u);
    EXPECT_EQ(areaFrom({}, {{"IsDecal", true}}), 0u);
}

TEST_F(Sprites, ColorAndAlphaChange) {
    SfxGroup &effect =
        Play(Only(Sprite({{"FxLifeSpan", 1.f}}, {SfxColorCurve("ColorFrame", {{0, kRed}, {1, kBlue}})})));
    EXPECT_EQ(Middle(2), Rgb(0xBF0040, 1));
    effect.SetAlphaPercent(0.5f);
    EXPECT_EQ(Middle(4), Rgb(0x200060, 2));
    EXPECT_EQ(Middle(3), Rgb(0));
}

TEST_F(Sprites, FadeInAndOutOnce) {
    SfxGroup &effect = Play(Only(Sprite({{"SmoothStartTime", 0.5f}, {"SmoothStopTime", 0.5f}},
                                        {SfxColorCurve("SmoothStartFrame", {{0, 0xFF000000}, {1, kRed}}),
                                         SfxColorCurve("SmoothStopFrame", {{0, kGreen}, {1, 0xFF000000}})})));
    EXPECT_EQ(Middle(3), Rgb(0x800000, 1));
    EXPECT_EQ(Middle(3), Rgb(kWhite));
    effect.SetState(SfxState::ShuttingDown);
    EXPECT_EQ(Middle(), Rgb(0x00BF00, 1));
    EXPECT_EQ(Middle(2), Rgb(0x004000, 1));
    Run(2);
    EXPECT_EQ(effect.GetSubSfxState(0), SfxState::Shutdown);
}

TEST_F(Sprites, PlayTexturesWithFrames) {
    const std::pair<XmlAttributes, const char *> cases[] = {
        {{{"FxLifeSpan", 2.f}}, "rrrggggb"},
        {{{"SprWorkMode", 1}}, "rggbbwwr"},
        {{{"SprWorkMode", 1}, {"SprSpeedRate", 2.f}, {"SprStartIdx", 2}}, "wrgbwrgb"},
        {{{"SprWorkMode", 1}, {"FxLifeSpan", 0.f}}, "rggbbww."},
    };
    for (auto [fields, frames] : cases) {
        fields["Texture"] = "frames.spr";
        SfxGroup &effect = Play(Only(Sprite(fields)));
        std::string seen;
        while (seen.size() < 8) seen += Run().Letters(1, 1);
        EXPECT_EQ(seen, frames);
        Remove(effect);
    }
}

TEST_F(Sprites, EndlessSpritesStayPrecise) {
    SfxElement tint = SfxColorCurve("ColorFrame", {{0, kRed}, {1, kBlue}});
    tint.attributes["ChangeType"] = int32_t(ChangeType::Wrap);
    for (const SfxElement &sprite :
         {Sprite({{"Texture", "frames.spr"}, {"SprWorkMode", 1}}), Sprite({{"FxLifeSpan", 1.f}}, {tint})}) {
        SfxGroup &effect = Play(Only(sprite, {{"EndLessPlay", true}}));
        const auto playFrom = [&](float time) {
            effect.SetCurTime(time);
            std::vector<Rgb> seen;
            while (seen.size() < 8) seen.push_back(Middle());
            return seen;
        };
        const std::vector<Rgb> first = playFrom(0);
        EXPECT_NE(first[0], first[2]);
        EXPECT_EQ(playFrom(30 * 86400), first);
        Remove(effect);
    }
}

TEST_F(Sprites, CanBlendBetweenFrames) {
    Play(Only(Sprite({{"Texture", "frames.spr"}, {"FxLifeSpan", 2.f}, {"IsSprBlend", true}})));
    EXPECT_EQ(Middle(), Rgb(0xBF4000, 2));
    EXPECT_EQ(Middle(2), Rgb(0x40BF00, 2));
}

TEST_F(Sprites, ShowAReplacementWithoutATexture) {
    Play(Only(Sprite({{"Texture", ""}})), {0, 0, 1});
    EXPECT_THAT(TakeWarnings(), testing::HasSubstr("Sprite's texture load failed"));
    EXPECT_GT(Run().Count(0xFF00FF), 200u);
}

// --- What all drawn kinds share

TEST_F(Sprites, SupportSeparateImagesForFrames) {
    rig.WritePicture("red.png", "rr rr");
    rig.WritePicture("blue.png", "bb bb");
    rig.folder.Write("apart.spr", "1\n2\n500\nred.png\nblue.png\n");
    const auto sprite = [](int start, bool blends = false) {
        return Sprite({{"Texture", "apart.spr"}, {"SprWorkMode", 1}, {"SprStartIdx", start}, {"IsSprBlend", blends}});
    };
    Play(Only(sprite(0)), Cell(0));
    Play(Only(sprite(1)), Cell(1));
    Play(Only(Quads({{"Texture", "apart.spr"}, {"SprSpeedRate", 0.8f}})), Cell(2));
    for (const char *row : {"rbr", "brr", "brb", "rbb"}) EXPECT_EQ(Letters().substr(0, 3), row);
    Play(Only(sprite(1, true)));
    EXPECT_EQ(Middle(), Rgb(0x82007D, 2));
    EXPECT_THAT(TakeWarnings(), testing::HasSubstr("not support multi textrue spr: apart.spr"));
}

TEST_F(Sprites, SupportAllBlendModes) {
    scene->GetEnvironment().backgroundColor = 0xFF404040;
    rig.WritePicture("red.png", "rr rr");
    const struct {
        int mode;
        uint32_t shown, tint = 0x80201000;
        const char *texture = "white.png";
    } cases[] = {
        {0, 0x302820},
        {1, 0x3C3D40},
        {2, 0x504840},
        {3, 0x080400},
        {4, 0x504840},
        {5, 0x806040},
        {6, 0x604020},
        {7, 0x605040},
        {8, 0x403020},
        {9, 0xC0C040},
        {100, 0xFF0000, 0xFF808080, "red.png"},
        {100, 0x00FF00, 0xFFD58080, "red.png"}, // hue rotated by 120 degrees
        {100, 0xFFFFFF, 0xFF800080, "red.png"},
        {102, 0xBF4040, 0xFF808040, "red.png"},
        {105, 0xC14040, 0xFF808011, "red.png"},
        {106, 0x810000, 0xFF808011, "red.png"},
    };
    for (const auto &[mode, shown, tint, texture] : cases) {
        SfxGroup &effect = Play(Only(Sprite({{"BlendMode", mode}, {"Texture", texture}}, {Tint("ColorFrame", tint)})));
        EXPECT_EQ(Middle(), Rgb(shown, 3)) << mode;
        Remove(effect);
    }
}

TEST_F(Sprites, NearerObjectsHideThemUnlessBiased) {
    Add(ModelFile::Of(Shape::Square(), Paint(kBlue)), {0, 0, 3});
    const std::pair<XmlAttributes, uint32_t> cases[] = {
        {{}, kBlue},
        {{{"EnableZBuffer", false}}, kWhite},
        {{{"RoundRadius", 0.4f}}, kBlue}, // not at the limit, because drivers have different depth precision
        {{{"RoundRadius", 1.1f}}, kWhite},
        {{{"RoundRadius", 50.f}}, kWhite},
        {{{"DepthBiasWorld", 0.9f}, {"RoundRadius", 2.f}}, kBlue},
        {{{"DepthBiasWorld", 1.1f}}, kWhite},
        {{{"DepthBiasWorld", 50.f}}, kWhite},
    };
    for (const auto &[fields, shown] : cases) {
        SfxGroup &effect = Play(Only(Sprite(fields)));
        EXPECT_EQ(Middle(), Rgb(shown)) << testing::PrintToString(fields);
        Remove(effect);
    }
}

// Software drivers compile code for each depth bias, and never free some of it.
TEST_F(Sprites, UseFewDepthBiasValues) {
    const render::ICameraBase &viewer = camera->GetRenderCamera();
    float zNear, zFar;
    viewer.GetZRange(zNear, zFar);
    std::set<float> values;
    for (float depth = 4; depth < 16; depth += 0.01f) {
        const float exact = (1 / depth - 1 / (depth - 0.5f)) * zNear * zFar / (zFar - zNear);
        const float bias = GetRoundDepthBias(viewer, {0, 0, depth}, 0.5f);
        EXPECT_NEAR(bias / exact, 1, 0.035);
        values.insert(bias);
    }
    EXPECT_LT(values.size(), 80u);
}

TEST_F(Sprites, SortByLayerAndDistance) {
    Merge(false);
    Play(Only(Sprite({}, {Tint("ColorFrame", kRed)})), {0, 0, 3});
    SfxGroup &far = Play(Only(Sprite()));
    EXPECT_EQ(Middle(), Rgb(kRed));
    far.SetRenderLevel(1);
    EXPECT_EQ(Middle(), Rgb(kWhite));
}

TEST_F(Sprites, FadingModelsHideThemUntilHalfTransparent) {
    ModelFile file = ModelFile::Of(Shape::Square(), Paint(kRed), "front");
    file.Add(Shape::Square().Moved({0, 0, 0.5f}), Paint(kGreen), "back");
    Model &hero = Add(file);
    Play(Only(Sprite({{"BlendMode", 2}}, {Tint("ColorFrame", kBlue)})), {0, 0, 8});
    for (const auto &[opacity, color] : {std::pair(1.f, 0xFF0000u), {0.75f, 0xBF0000u}, {0.25f, 0x3040FFu}}) {
        hero.SetOpacity(this, opacity);
        EXPECT_EQ(Middle(), Rgb(color, 3)) << opacity;
    }
}

TEST_F(Sprites, CanUseFog) {
    FogDesc fog = {.mode = FogDesc::kLinear, .end = 8};
    fog.color.current = {1, 0, 0, 1};
    fog.color.SetTarget(kRed);
    scene->SetFog(fog);
    Play(Only(Sprite()), Cell(0));
    Play(Only(Sprite()), Cell(1)).SetFogEnable(true);
    Play(Only(Sprite({{"BlendMode", 2}})), Cell(2)).SetFogEnable(true);
    const Picture picture = Run();
    EXPECT_EQ(picture.At(8, 8), Rgb(kWhite));
    EXPECT_EQ(picture.At(24, 8), Rgb(0xFF8080, 1));
    EXPECT_EQ(picture.At(40, 8), Rgb(0x808080, 1)) << "what is added only fades";
}

TEST_F(Sprites, CanBe2DInPixels) {
    Add(ModelFile::Of(Shape::Quad({}, {8, 0, 0}, {0, 4, 0}), Paint(kBlue)), {0, 0, 1.5f});
    Play(Only(Sprite({{"Radius", 8.f}}), {{"Mode2d", true}}), {-56, 24, 0});
    const Picture picture = Run();
    EXPECT_EQ(picture.Letters(8, 4), "wbbbbbbb bbbbbbbb bbbbbbbb bbbbbbbb");
    EXPECT_EQ(picture.Count(kWhite), 256u);
}

TEST_F(Sprites, CanShowWireframeOrOverdraw) {
    SfxFactory::Instance().passKind = int(SfxPassKind::Overdraw);
    SfxGroup &first = Play(Only(Sprite()));
    SfxFactory::Instance().passKind = 0;
    EXPECT_EQ(Middle(), Rgb(0x200802));
    auto &sprite = static_cast<GeometrySfxBase &>(*first.GetSubSfx(0));
    sprite.SetPassKind(int(SfxPassKind::Wireframe));
    EXPECT_NEAR(Run().Count(kGreen), 5 * 16, 8);
    sprite.SetPassKind(0);
    EXPECT_EQ(Run().Count(kWhite), 256u);
}

TEST_F(Sprites, UseTheirShaderParameters) {
    Play(Only(Sprite(
        {{"FxLifeSpan", 1.f}},
        {SfxComponent("ShaderComponent", {SfxVariable("FloatKeyFrame", SfxCurve("color_mul", {{0, 0}, {1, 1}}))})})));
    EXPECT_EQ(Middle(2), Rgb(0x404040, 1));
    EXPECT_EQ(Middle(4), Rgb(0xBFBFBF, 1));
}

// --- Batches

TEST_F(Sprites, AreBatchedOnlyIfTheImageStaysTheSame) {
    const std::pair<SfxElement, int> others[] = {
        {Sprite({{"Radius", 0.5f}}, {Tint("ColorFrame", kRed)}), 1},
        {Sprite({{"Texture", "corners.png"}}), 2},
        {Sprite({{"BlendMode", 2}}), 2},
        {Sprite({{"EnableZBuffer", false}}), 2},
        {Sprite({{"DepthBiasWorld", 1.f}}), 2},
        {Sprite({{"RenderBias", 1}}), 2},
        {Sprite({{"CanMergeRender", false}}), 2},
        {Sprite({}, {{"Texture_TexTrimInfo", {{"Vertices", "0,0 1,0 1,1 0.5,1 0,0.5"}}}}), 2},
        {Sprite({},
                {SfxComponent("ShaderComponent", {SfxVariable("FloatKeyFrame", SfxCurve("color_mul", {{0, 0.5f}}))})}),
         2},
    };
    Play(Only(Sprite()), Cell(0));
    for (const auto &[record, draws] : others) {
        SfxGroup &other = Play(Only(record), Cell(1));
        Merge(false);
        const Picture alone = Run();
        EXPECT_EQ(GetDraws(), 2);
        Merge(true);
        EXPECT_EQ(CountDifferences(Run(), alone), 0u);
        EXPECT_EQ(GetDraws(), draws) << SfxFile({}, {record}).Text();
        Remove(other);
    }
}

TEST_F(Sprites, LargeBatchesNeedNoAllocations) {
    const SfxFile file({}, SfxElements(1001, Sprite()));
    for (int column = 0; column < 3; ++column) Play(file, Cell(column));
    EXPECT_EQ(Run(3).Letters(8, 4).substr(0, 8), "www.....");
    rig.Show([&] {
        const size_t before = heapCalls;
        world.Update(0);
        world.Render(0);
        EXPECT_EQ(heapCalls, before);
    });
}

} // namespace
} // namespace kivo::world
