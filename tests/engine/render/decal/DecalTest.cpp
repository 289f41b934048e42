#include "engine/render/decal/IDecal.h"
#include "engine/render/pipeline/RenderContext.h"
#include "tests/engine/render/pipeline/Stage.h"

#include <cstring>
#include <gtest/gtest.h>

namespace kivo::render {
namespace {

// A decal on a stage with four blue squares.
class Decals : public testing::Test {
protected:
    Decals() { ground = static_cast<RenderContext &>(stage.Square(kBlue, 0, 10, 4)).GetGeometry().GetSource(); }

    // Gives the upper and the lower half of the texture one color each.
    void Paint(uint32_t upper, uint32_t lower) {
        const TexturePtr texture = stage.renderer.CreateTextureByFormat(1, 16, image::PF_A8R8G8B8, TextureUsage::Plain);
        LockedPixels locked;
        ASSERT_TRUE(texture->Lock(locked, false));
        for (int32_t row = 0; row < 16; ++row)
            std::memcpy(locked.data + row * locked.pitch, row < 8 ? &upper : &lower, sizeof upper);
        texture->Unlock();
        decal->SetTexture(texture.get());
    }
    IRenderGeometry &Add(const math3d::Matrix &placement) {
        IRenderGeometry &geometry = decal->AddGeometry(placement, ground);
        geometry.SetRange({.primitiveCount = 2});
        return geometry;
    }
    Picture Show() {
        return stage.Show([&] {
            stage.Queue();
            decal->Draw(*stage.scene);
        });
    }

    Stage stage;
    IVertexSource *ground;
    const std::unique_ptr<IDecal> decal = stage.renderer.CreateDecal(nullptr);
};

TEST_F(Decals, AreProjectedOntoTheirGroundAndHiddenByNearerObjects) {
    Paint(kGreen, 0x00ff0000);
    stage.Square(kRed, 3, 5);
    Add(Place(0));
    Add(Place(3, 10, -1));
    Add(Place(3));
    const Picture picture = Show();
    for (int32_t x : {8, 40}) {
        EXPECT_EQ(picture.At(x, 4), 0x00ff00u) << x;
        EXPECT_EQ(picture.At(x, 12), 0x0000ffu) << "the clear half shows the ground";
    }
    EXPECT_EQ(picture.At(24, 4), 0x0000ffu);
    EXPECT_EQ(picture.At(56, 4), 0xff0000u);
}

TEST_F(Decals, ReuseTheirContextsAndCanBeHidden) {
    Paint(kGreen, kGreen);
    const IRenderGeometry *first = &Add(Place(0));
    Add(Place(1));
    decal->ResetBatch();
    EXPECT_EQ(&Add(Place(2)), first);
    const Picture picture = Show();
    EXPECT_EQ(picture.Count(0x00ff00), 16u * 16);
    EXPECT_EQ(picture.At(40, 8), 0x00ff00u);
    decal->SetVisible(false);
    EXPECT_EQ(Show().Count(0x00ff00), 0u);
}

TEST_F(Decals, TheDrawTagSetsTheirColor) {
    Paint(kWhite, kWhite);
    Add(Place(0));
    decal->SetDrawTag(int32_t(kRed));
    EXPECT_EQ(Show().At(8, 8), 0xff0000u);
}

TEST_F(Decals, ANewTechniqueMakesEarlierPiecesAdditive) {
    Paint(kGreen, kGreen);
    Add(Place(0));
    const MaterialPtr old = common::Hold(decal->GetMaterial());
    decal->SetTechnique(nullptr);
    EXPECT_NE(decal->GetMaterial(), old.get());
    EXPECT_STREQ(decal->GetTechnique()->GetName(), "Decal");
    Add(Place(1));
    decal->SetBlendPreset(BlendPreset::Multiply);
    Add(Place(2));
    const Picture picture = Show();
    EXPECT_EQ(picture.At(8, 8), 0x00ffffu);
    EXPECT_EQ(picture.At(24, 8), 0x00ff00u);
    EXPECT_EQ(picture.At(40, 8), 0u);
}

TEST_F(Decals, MapTheProjectorToTheirPartOfTheTexture) {
    decal->GetCamera().SetOrtho(4, 2, 1, 100);
    decal->GetCamera().SetWorldMatrix(Place(10, 0));
    decal->SetUVRect({0.5f, 0}, {1, 0.5f});
    DecalVertex vertices[] = {{10, 0, 50, 7, 9, 9}, {8, 1, 2, 7, 9, 9}, {12, -1, 9, 7, 9, 9}};
    decal->ComputeTexCoords(vertices);
    const float expected[][2] = {{0.75f, 0.25f}, {0.5f, 0}, {1, 0.5f}};
    for (size_t i = 0; i < std::size(vertices); ++i) {
        EXPECT_NEAR(vertices[i].u, expected[i][0], 1e-5) << i;
        EXPECT_NEAR(vertices[i].v, expected[i][1], 1e-5) << i;
        EXPECT_EQ(vertices[i].color, 7u);
    }
}

TEST_F(Decals, TheFalloffDarkensTheCenter) {
    decal->SetTexture(stage.renderer.GetDecalFalloffTexture());
    Add(Place(0));
    const Picture picture = Show();
    EXPECT_NEAR(picture.Argb(8, 8) & 0xffffff, 255 - 126, 1);
    EXPECT_EQ(picture.At(0, 0), 255u);
}

} // namespace
} // namespace kivo::render
