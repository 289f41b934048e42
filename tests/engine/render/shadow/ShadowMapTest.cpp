/*
 * Renders small scenes and judges shadows by the brightness of chosen points on the ground or a
 * wall. A test adds a light, turns its shadow on, and adds casters above the ground. Look() then
 * queues the scene, offers the casters to the first light and returns the picture. Expected
 * positions follow from the light's direction and the caster's height. The Shadows tests run once
 * for each entry of kModes, while the ShadowMapMgr tests build their own Yard and watch texture
 * counts, warnings and lifetime instead.
 */
#include "engine/render/pipeline/LightBase.h"
#include "engine/render/shadow/ShadowMapMgr.h"
#include "tests/engine/render/Yard.h"

#include <gtest/gtest.h>

namespace kivo::render {
namespace {

constexpr int kAmbient = 51, kSunlit = 195; // brightness of the white ground, under a sun at 45 degrees

struct Mode {
    const char *name, *settings;
};
constexpr Mode kModes[] = {{"Colour", "EnableShadowMap='true'"},
                           {"Depth", "EnableShadowMap='true' EnableDepthShadow='true'"},
                           {"Exponential", "EnableShadowMap='true' EnableDepthShadow='true' EnableESM='true'"}};

// The sun shines along x. A shadow is as far to the right of its caster as the caster is above the ground.
class Shadows : public testing::TestWithParam<Mode>, protected Yard {
protected:
    Shadows() : Yard(GetParam().settings) {}

    ILightBase &Shine(ILightBase &light, int32_t quality = 0) {
        EXPECT_TRUE(light.EnableShadow(true));
        light.SetShadowQuality(quality);
        return light;
    }
    IRenderContext &Cast(IRenderContext &context) { return *casters.emplace_back(&context); }
    // A horizontal square of 2 x 2 that is only visible to the light.
    IRenderContext &Roof(const Vector3 &position, const MaterialPtr &material) {
        IRenderContext &roof = Cast(Add(Ground(1), material, position));
        roof.SetSortLayer(0);
        return roof;
    }
    // Needs a light that was added before, since the casters go to lights[0]. The casters stay in
    // the list from one call to the next, so later pictures also contain the shadows of earlier
    // ones. The extra work in more() runs in the same frame, after the casters are offered.
    Picture Look(const std::function<void()> &more = [] {}) {
        return Show([&] {
            Queue();
            OfferCasters(*lights[0], casters);
            more();
        });
    }
    // Full shadow leaves only the ambient part, 51, so a red value up to 53 counts as shaded.
    bool IsShaded(const Picture &picture, const Vector3 &position) const {
        return RedAt(picture, position) <= kAmbient + 2;
    }

    IRenderContext &ground = Add(Ground(9), Receiver());
    std::vector<IRenderContext *> casters;
};

TEST_P(Shadows, AppearAtTheRightPositionWithTheirAlpha) {
    ILightBase &sun = Shine(AddSun());
    // Three units up moves the shadow three units to the right: its centre is at x = -2 + 3 = 1
    // and z = 2, and it covers x from 0 to 2 and z from 1 to 3. The points below lie 0.2 inside or
    // outside of these edges.
    Roof({-2, 3, 2}, Surface(kWhite));
    // Its shadow would fall on (-2, -2), which is expected to stay lit because the material is
    // almost transparent.
    Roof({-5, 3, -2}, Surface(kWhite)).GetMaterial()->GetParamTable()->SetFloat(ShaderSemantic::AlphaMtl, 0.1f);
    Roof({-5, 3, 6.5f}, Surface(kWhite)); // outside of the shadow map
    const Picture picture = Look();
    for (const Vector3 inside : {Vector3{0.2f, 0, 1.2f}, {1.8f, 0, 2.8f}})
        EXPECT_NEAR(RedAt(picture, inside), kAmbient, 1);
    for (const Vector3 lit :
         {Vector3{-0.2f, 0, 2}, {2.2f, 0, 2}, {1, 0, 0.8f}, {1, 0, 3.2f}, {-2, 0, -2}, {-2, 0, 6.5f}})
        EXPECT_NEAR(RedAt(picture, lit), kSunlit, 1) << lit.x << " " << lit.z;

    // Half the alpha takes away half of the sun's share: (51 + 195) / 2 = 123.
    sun.SetShadowAlpha(0.5f);
    EXPECT_NEAR(RedAt(Look(), {1, 0, 2}), (kAmbient + kSunlit) / 2, 2);
    EXPECT_NEAR(RedAt(Look([&] { Queue(); }), {1, 0, 2}), (kAmbient + kSunlit) / 2, 2) << "in a frame's second view";
    // With no casters offered, the shadow of the previous frame must not linger in the map.
    casters.clear();
    EXPECT_NEAR(RedAt(Look(), {1, 0, 2}), kSunlit, 1);
}

TEST_P(Shadows, LitFacesHaveNoStripes) {
    Shine(AddSun({1, -0.8f, 0.3f}), 2);
    Cast(ground);
    const Picture bare = Look();
    // Alpha 0 gives the picture without any shadow. The ground is its own caster here, so a
    // difference to the first picture would mean that it shades itself.
    lights[0]->SetShadowAlpha(0);
    EXPECT_EQ(CountDifferences(bare, Look(), 1), 0);

    lights[0]->SetShadowAlpha(1);
    Cast(Add(Shape::Box({0.7f, 1, 0.7f}), Receiver(0xffe0a060), {-2, 1, -1}));
    Cast(Add(Shape::Ball(1), Receiver(0xff80b0ff), {1, 1, 1.5f}));
    EXPECT_TRUE(IsShaded(Keep(Look(), std::string("sun") + GetParam().name), {-1.2f, 0, -1}));
}

TEST_P(Shadows, EdgesAreFiltered) {
    Shine(AddSun());
    // The shadow reaches from x = -2 to x = 0, which puts its right edge in the middle of the
    // enlarged view.
    Roof({-4, 3, 0}, Surface(kWhite));
    camera->SetOrtho(0.32f, 0.24f, 1, 100); // a pixel is 0.001 units, and a texel of the map 28 pixels
    camera->SetWorldMatrix(Looking({0, 9, -1}, {}));
    const Picture picture = Look();
    int between = 0;
    for (uint32_t x = 0; x < kWidth; ++x) between += Red(picture, x, 120) > kAmbient && Red(picture, x, 120) < kSunlit;
    // The soft edge is about two texels wide, 2 * 28 = 56 pixels, and about twice that with ESM.
    EXPECT_NEAR(between, renderer.IsESMEnabled() ? 110 : 55, 8);
}

TEST_P(Shadows, SupportSkinningAlphaTestAndInstances) {
    Shine(AddSun());
    // A rotation that changes nothing, followed by a move of 3 along z. The shadow must therefore
    // appear at z = 3 and leave z = 0 lit.
    constexpr float bone[] = {0, 0, 0, 1, 0, 0, 3, 1};
    Roof({-6, 3, 0}, Surface(kWhite)).GetGeometry().SetSkinConst(bone, 2);
    Roof({-6, 3, -2}, Leaf());
    IRenderContext &oneByOne = Roof({}, Surface(kWhite));
    IRenderContext &atOnce = Roof({}, Surface(kWhite, {{"INSTANCE_TYPE", "INSTANCE_TYPE_PRS"}}));
    // The first two records shade (0, 3) and (0, -3), the last two (3, 3) and (3, -2). The origin
    // must stay lit, as the two roofs themselves are placed there and only their instances may
    // cast.
    const InstanceRecord records[] = {{At({-3, 3, 3})}, {At({-3, 3, -3})}, {At({0, 3, 3})}, {At({0, 3, -2})}};
    const Picture picture = Look([&] {
        oneByOne.SetInstances({records, 2});
        atOnce.SetInstances({records + 2, 2});
    });
    for (const Vector3 position : {Vector3{-3, 0, 3}, {-2.6f, 0, -2}, {0, 0, 3}, {0, 0, -3}, {3, 0, 3}, {3, 0, -2}})
        EXPECT_TRUE(IsShaded(picture, position)) << position.x << " " << position.z;
    for (const Vector3 position : {Vector3{-3, 0, 0}, {-3.5f, 0, -2}, {0, 0, 0}})
        EXPECT_FALSE(IsShaded(picture, position)) << position.x << " " << position.z;
}

TEST_P(Shadows, PointLightsCastShadowsDownAndOptionallyUp) {
    ILightBase &lamp = Shine(AddLight(LightType::Point, {0, 3, 0}, {1.5f, 1.5f, 1.5f, 1}));
    lamp.SetRange(20);
    Cast(ground);
    Cast(Add(Shape::Quad({0, 4, 5}, {11, 0, 0}, {0, 4, 0}), Receiver()));
    camera->SetWorldMatrix(Looking({0, 9, -14}, {0, 2, 0}));
    const Picture bare = Look();
    EXPECT_EQ(lamp.GetShadowMap()->GetSize(), (TextureSize{1024, 512}));
    lamp.SetShadowAlpha(0);
    EXPECT_EQ(CountDifferences(bare, Look(), 1), 0) << "large faces shade themselves";

    lamp.SetShadowAlpha(1);
    Cast(Add(Shape::Ball(0.5f), Receiver(kRed), {-1.5f, 1.5f, -0.5f}));
    Cast(Add(Shape::Ball(0.5f), Receiver(kRed), {1.5f, 4, 2.5f}));
    Cast(Add(Shape::Box({0.4f, 0.6f, 0.4f}), Receiver(kGreen), {2, 0.6f, -1}));
    // Both points lie twice as far from the lamp as a ball. From (0, 3, 0) to the lower ball is
    // (-1.5, -1.5, -0.5), and doubled this ends at (-3, 0, -1). The upper ball leads to (3, 5, 5)
    // in the same way, which is above the lamp and so needs the duplex shadow.
    const Vector3 onGround{-3, 0, -1}, onWall{3, 5, 5};
    const Picture single = Look();
    EXPECT_TRUE(IsShaded(single, onGround));
    for (const Vector3 lit : {onWall, {-3, 0, 1}, {0, 0, 0}}) EXPECT_EQ(See(single, lit), See(bare, lit));
    lamp.SetShadowDuplex(true);
    const Picture duplex = Keep(Look(), std::string("lamp") + GetParam().name);
    EXPECT_TRUE(IsShaded(duplex, onGround) && IsShaded(duplex, onWall));
    EXPECT_FALSE(IsShaded(duplex, {-3, 5, 5}));
}

TEST_P(Shadows, ChangingQualitiesAndModesDoesNotLeak) {
    ILightBase &sun = Shine(AddSun());
    Roof({-3, 3, 0}, Surface(kWhite));
    Look();
    const auto objects = CountObjects();
    for (int32_t round = 0; round < 270; ++round) {
        if (round % 2) sun.EnableShadow(false), sun.EnableShadow(true);
        if (round == 100) SetMode({.width = kWidth, .height = kHeight});
        // Rounds 0, 90 and 180 use quality 2 with the map of 1024, the others switch between 0 and
        // 1, which both have 512. Odd rounds also turn the shadow off and on.
        sun.SetShadowQuality(round % 90 ? round % 2 : 2);
        ASSERT_TRUE(IsShaded(Look(), {})) << round;
        ASSERT_EQ(sun.GetShadowMap()->GetSize().width, round % 90 ? 512 : 1024);
    }
    EXPECT_EQ(CountObjects().first, objects.first);
    EXPECT_LE(CountObjects().second, objects.second + 1) << "one depth texture is kept";
    SetMode({.width = kWidth, .height = kHeight});
    EXPECT_TRUE(IsShaded(Look(), {}));
}

INSTANTIATE_TEST_SUITE_P(, Shadows, testing::ValuesIn(kModes), [](const auto &info) { return info.param.name; });

TEST(ShadowMapMgr, KeepsOneDepthTextureWhileItIsEnabled) {
    Yard yard(kModes[1].settings);
    ILightBase &sun = yard.AddSun();
    sun.EnableShadow(true);
    IRenderContext *const ground = &yard.Add(Yard::Ground(), yard.Receiver());
    const auto draw = [&](int32_t quality) {
        sun.SetShadowQuality(quality);
        yard.Show([&] { yard.Queue(), yard.OfferCasters(sun, {&ground, 1}); });
        return sun.GetShadowMap()->GetShadowTexture();
    };
    const ITexture *first = draw(0);
    const size_t textures = yard.CountObjects().second;
    draw(2);
    EXPECT_EQ(yard.CountObjects().second, textures + 1);
    // Qualities 0 and 1 have the same size, so the texture of the first draw is found again even
    // though a larger one was used in between.
    EXPECT_EQ(draw(1), first);
    yard.renderer.EnableShadowMap(false);
    yard.lights.clear();
    // Both depth textures are gone: the one included in the count and the larger one added after
    // it.
    EXPECT_EQ(yard.CountObjects().second, textures - 1);
}

TEST(ShadowMapMgr, ReportsAnInvalidQuality) {
    Yard yard(kModes[0].settings);
    ILightBase &sun = yard.AddSun(), &lamp = yard.AddLight(LightType::Point, {}, {});
    sun.EnableShadow(true);
    sun.SetShadowQuality(7);
    lamp.EnableShadow(true);
    EXPECT_NE(lamp.GetShadowMap(), nullptr);
    IRenderContext *const ground = &yard.Add(Yard::Ground(), yard.Receiver());
    // Without a usable map the ground is drawn fully lit, and the pattern below allows a single
    // line of warning.
    EXPECT_NEAR(yard.RedAt(yard.Show([&] { yard.Queue(), yard.OfferCasters(sun, {&ground, 1}); }), {}), kSunlit, 1);
    yard.expectedWarnings = yard.GetWarnings();
    EXPECT_THAT(yard.expectedWarnings,
                testing::MatchesRegex("[^\n]*Failed to create empty texture \\(0\\*0\\)[^\n]*\n"));
}

TEST(ShadowMapMgr, ACopyOfALightMayOutliveIt) {
    Yard yard(kModes[0].settings);
    ILightBase &lamp = yard.AddLight(LightType::Point, {}, {});
    lamp.SetShadowQuality(0);
    lamp.EnableShadow(true);
    const LightBase copy = static_cast<LightBase &>(lamp);
    yard.scene->GetLightUsage().ClearLights();
    yard.lights.clear();
    // The copy still holds the shadow map after the scene and the yard have dropped the light, so
    // its scene context must remain usable during the next frame.
    copy.GetShadowMap()->GetSceneContext()->AddRenderContext(yard.Add(Yard::Ground(), yard.Receiver()));
    yard.Frame();
    EXPECT_EQ(copy.GetShadowMap()->GetShadowTexture(), nullptr);
}

} // namespace
} // namespace kivo::render
