#include "engine/render/shadow/IShadowMap.h"
#include "tests/engine/render/pipeline/Stage.h"

#include <gtest/gtest.h>

namespace kivo::render {
namespace {

// A white wall, and a sun behind the viewer whose map covers x from 0 to 3 and y from 0 to 2.
class Shadows : public testing::Test {
protected:
    Shadows() {
        sun->SetDirection({0, 0, 1});
        sun->SetDiffuse({1, 1, 1, 1});
        sun->SetShadowAlpha(1);
        sun->SetShadowQuality(0);
        sun->SetLightMatrix0({{{2 / 3.f, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1 / 99.f, 0}, {-1, -1, -1 / 99.f, 1}}});
        EXPECT_TRUE(sun->EnableShadow(true));
        lights->AddLight(sun.get());
        wall.SetLightUsage(lights.get());
    }
    ~Shadows() override { EXPECT_EQ(stage.GetComplaints(), ""); }

    // Only the sun sees it.
    IRenderContext &Caster(float x) {
        stage.Square(stage.Surface(kWhite), x, 5);
        casters.push_back(std::move(stage.contexts.back()));
        stage.contexts.pop_back();
        return *casters.back();
    }
    Picture Show() {
        return stage.Show([&] {
            ISceneContext &map = *sun->GetShadowMap()->GetSceneContext();
            math3d::Matrix place;
            place.MakeTranslation(1.5f, 1, 0);
            map.GetCamera()->SetOrtho(3, 2, 1, 100);
            map.GetCamera()->SetWorldMatrix(place);
            map.AddRenderContext(wall);
            for (const auto &caster : casters) map.AddRenderContext(*caster);
            stage.Queue();
        });
    }
    static int Brightness(const Picture &picture, uint32_t square) { return picture.Argb(16 * square + 8, 8) & 255; }

    Stage stage{"EnableShadowMap='true'"};
    const std::unique_ptr<ILightBase> sun = stage.renderer.CreateLight(LightType::Directional);
    const std::unique_ptr<ILightUsage> lights = stage.renderer.CreateLightUsage(4);
    IRenderContext &wall = stage.Square(stage.Surface(kWhite, {{"SHADOW_MAP_ENABLE", "TRUE"}}), 0, 10, 4);
    std::vector<std::unique_ptr<IRenderContext>> casters;
};

TEST_F(Shadows, FallBehindTheirCastersByTheShadowAlphaAndNotOutsideTheMap) {
    sun->SetDiffuse({0.5f, 0.5f, 0.5f, 1});
    const int lit = Brightness(Show(), 2);
    Caster(0).GetMaterial()->GetParamTable()->SetFloat(ShaderSemantic::AlphaMtl, 0.05f);
    Caster(2);
    const Picture picture = Show();
    for (uint32_t square : {0, 1, 3}) EXPECT_EQ(Brightness(picture, square), lit) << square;
    EXPECT_NEAR(Brightness(picture, 2), lit - 127, 2);
    sun->SetShadowAlpha(0.5f);
    EXPECT_NEAR(Brightness(Show(), 2), lit - 64, 2);
    casters.clear();
    EXPECT_EQ(Brightness(Show(), 2), lit);
}

TEST_F(Shadows, HaveTheCastersPoseAndCutOut) {
    constexpr float bones[] = {0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1, 2, 0, 0, 1}; // the second moves to the right
    Caster(0).GetGeometry().SetSkinConst(bones, 4);
    stage.WritePicture("leaf.png", "w-");
    IRenderContext &leaf = Caster(0);
    leaf.SetWorldMatrix(Place(0, 5, 2));
    leaf.GetMaterial()->SetTransparentMode(TransparentMode::AlphaTest);
    leaf.GetMaterial()->SetAlphaRef(128);
    leaf.GetMaterial()->SetTextureFile("Tex0", "leaf.png");
    const Picture picture = Show();
    const int lit = Brightness(picture, 3);
    EXPECT_LT(Brightness(picture, 0), lit);
    EXPECT_EQ(Brightness(picture, 1), lit);
    EXPECT_LT(Brightness(picture, 2), lit);
}

TEST_F(Shadows, ASlantedFaceDoesNotShadeItself) {
    wall.SetWorldMatrix({{{4, 0, 20, 0}, {0, 1, 7, 0}, {0, 0, 1, 0}, {0, 0, 10, 1}}});
    sun->SetDiffuse({0.5f, 0.5f, 0.5f, 1});
    const Picture picture = Show();
    EXPECT_EQ(picture.Count(picture.At(56, 8)), 64u * 16);
}

TEST_F(Shadows, QualityAndSwitchChangeMoreOftenThanThereAreTargetIds) {
    Caster(1);
    for (int32_t round = 0; round < 260; ++round) {
        if (round % 2) sun->EnableShadow(false), sun->EnableShadow(true);
        const int32_t quality = round % 64 ? round % 2 : 2;
        sun->SetShadowQuality(quality);
        const Picture picture = Show();
        ASSERT_LT(Brightness(picture, 1), Brightness(picture, 0)) << round;
        ASSERT_EQ(sun->GetShadowMap()->GetTexture()->GetSize().width, quality == 2 ? 1024 : 512);
    }
}

} // namespace
} // namespace kivo::render
