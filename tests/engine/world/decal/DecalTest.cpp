/*
 * Draws small scenes with decals and judges them by the picture, as a grid of colour letters,
 * single pixels or counts of a colour. Tests usually create a decal, give its box a standard size
 * with Place, and draw again after each change, so every expectation describes the state at that
 * moment. Further tests cover scene files, round model shadows, the choice between the two kinds
 * of decal, and decals that are still alive when the factory shuts down.
 */
#include "engine/world/decal/DecalObjFactory.h"
#include "engine/world/decal/DecalObjMgr.h"
#include "engine/world/decal/PixelDecalObject.h"
#include "tests/support/world/SceneStage.h"

#include <numbers>

namespace kivo::tests {
namespace {

using namespace world;
using math3d::Vector3;

// The camera is at a height of 4 and looks straight down. z points up in the picture.
class Decals : public SceneStage {
protected:
    Decals() {
        camera->GetSpaceNode()->SetWorldOrientation({0, 4, 0}, {0, -1, 0}, {0, 0, 1});
        // Each quarter has its own colour, so a turned or mirrored texture gives different
        // letters.
        rig.WritePicture("corners.png", "rrrrgggg rrrrgggg rrrrgggg rrrrgggg bbbbwwww bbbbwwww bbbbwwww bbbbwwww");
        texture = rig.renderer.CreateTexture("corners.png");
    }

    static IDecalObject &Place(IDecalObject &decal, const Vector3 &position = {}) {
        decal.GetSpaceNode()->SetScale({4, 2, 4});
        decal.GetSpaceNode()->SetPosition(position);
        return decal;
    }
    std::string Letters() { return Show().Letters(8, 4); }

    // At height 0 a letter covers 2 by 2 units. The box from Place is 4 units wide and deep, so it
    // fills the two middle columns and rows.
    static constexpr const char *kUpright = "........ ...rg... ...bw... ........";
    static constexpr const char *kNothing = "........ ........ ........ ........";
    render::TexturePtr texture;
};

TEST_F(Decals, ProjectsATextureIntoItsBox) {
    IDecalObject &decal = Place(*scene->CreateDecal(texture.get()));
    EXPECT_EQ(Letters(), kUpright);
    decal.GetSpaceNode()->SetPosition({4, 0, 2});
    decal.GetSpaceNode()->RotateY(std::numbers::pi_v<float> / 2);
    // Moving by 4 in x and 2 in z shifts the picture two letters to the right and one up. The
    // quarter turn is clockwise here: blue, at the bottom left before, is now at the top left.
    EXPECT_EQ(Letters(), ".....br. .....wg. ........ ........");
    decal.SetUV({0.6f, 0.1f}, {0.9f, 0.4f});
    decal.SetColor(0x80FFFFFF);
    // The UV range lies inside the green quarter, and the alpha of 0x80 leaves about half of the
    // green. The pixel is in column 88 / 16 = 5 of row 0, which the decal covers.
    EXPECT_EQ(Show().At(88, 8), Rgb(0x008000, 2));

    decal.EnableDebugDraw(true);
    // The decal itself is now too dark to count as kGreen, so the pixels counted here come from
    // the debug drawing.
    EXPECT_GT(Show().Count(kGreen), 50u);
    decal.EnableDebugDraw(false);
    EXPECT_EQ(Show().Count(kGreen), 0u);
}

// Ground, decal and camera move together, so the picture should stay nearly the same. Far from the
// origin floats are coarser, with steps of about 0.002 at 20000. If the ground then covered parts
// of the decal, the red count would drop.
TEST_F(Decals, DecalsOnTheGroundAreComplete) {
    Model &ground = Add(ModelFile::Of(Shape::Quad({}, {60, 0, 0}, {0, 0, 60}), Paint(kBlue)), {});
    rig.WritePicture("plain.png", "rrrr rrrr");
    IDecalObject &decal = Place(*scene->CreateDecal(rig.renderer.CreateTexture("plain.png").get()));
    for (int view = 0; view < 12; ++view) {
        const Vector3 eye = {float(view % 4) - 1.5f, 1.5f + 0.2f * float(view), -5};
        uint32_t atOrigin = 0;
        // Zero must stay first, because its count is the reference for the other distances.
        for (const float away : {0.f, 2000.f, 20000.f}) {
            const Vector3 position = {away, 0, -away / 2};
            ground.GetSpaceNode()->SetPosition(position);
            decal.GetSpaceNode()->SetPosition(position);
            camera->GetSpaceNode()->SetWorldOrientation(position + eye, -eye, {0, 1, 0});
            const uint32_t count = uint32_t(Show().Count(kRed));
            if (away == 0) atOrigin = count;
            // Without this lower limit, a decal that is missing at every distance would pass,
            // since 0 is near 0.
            EXPECT_GT(count, 50u);
            EXPECT_NEAR(double(count), double(atOrigin), 0.1 * atOrigin) << view << ' ' << away;
        }
    }
}

TEST_F(Decals, SceneSwitchAndRenderLevelsWork) {
    IDecalObject &lower = Place(*scene->CreateDecal(texture.get()));
    // Switched off between the two creations, so that both an existing decal and a new one must
    // stay hidden.
    scene->EnableDecal(false);
    IDecalObject &upper = Place(*scene->CreateDecal(texture.get()));
    // Black makes the order visible: with this decal on top the picture equals kNothing, and with
    // it below the other the texture shows. Level -4 puts it below, and -5 for the other one
    // brings it back on top.
    upper.SetColor(0xFF000000);
    EXPECT_EQ(Letters(), kNothing);
    scene->EnableDecal(true);
    upper.SetRenderLevel(-4);
    EXPECT_EQ(Letters(), kUpright);
    lower.SetRenderLevel(-5);
    EXPECT_EQ(Letters(), kNothing);
    EXPECT_EQ(lower.GetRenderLevel(), 0);
}

TEST_F(Decals, ADecalCanMoveToAnotherScene) {
    IDecalObject &decal = Place(*scene->CreateDecal(texture.get()));
    Show();
    // The decal has to leave the scene before the scene is released, as it is used again
    // afterwards.
    scene->RemoveObject(&decal);
    std::exchange(scene, NewScene())->Release();
    world.SetActiveScene(scene);
    // The camera that the constructor turned belongs to the old scene, so the new scene's camera
    // needs the same view.
    scene->GetActiveCamera()->GetSpaceNode()->SetWorldOrientation({0, 4, 0}, {0, -1, 0}, {0, 0, 1});
    scene->AddObject(&decal);
    EXPECT_EQ(Letters(), kUpright);
}

TEST_F(Decals, AViewShowsFiveThousand) {
    // The loop includes the limit itself, so there is one decal more than can be shown, and the
    // last one must not add a draw.
    for (uint32_t i = 0; i <= DecalObjMgr::kMaxVertexDecals; ++i)
        scene->CreateDecal(texture.get())->GetSpaceNode()->SetScale({0.01f, 1, 0.01f});
    Show();
    EXPECT_EQ(rig.renderer.GetDrawCount(0), 5000);
}

TEST_F(Decals, SceneFilesContainDecals) {
    SceneFile file;
    file.Add("Scene/DecalObjs/Textures/Texture", {{"Path", "corners.png"}});
    // Only the first entry becomes an object. The second names a texture index that the file does
    // not have, which gives the warning, and the third has a flag of 0.
    for (const auto &[name, index, flag] : {std::tuple("spot", 0u, 5), {"lost", 7u, 1}, {"flagless", 0u, 0}})
        file.Add("Scene/DecalObjs/Objs/Decal", {{"Name", name},
                                                {"TextureID", index},
                                                {"Flag", flag},
                                                {"UV1", "1,0"},
                                                {"UV2", "0,1"},
                                                {"Transform", "4,0,0,0,0,2,0,0,0,0,4,0,0,0,0,1"}});
    Load(file);
    scene->GetEnvironment().backgroundColor = 0xFF000000;
    IObjectMgr &decals = *scene->GetObjectMgr(TypeId::kDecal);
    ASSERT_EQ(decals.GetObjectCount(), 1);
    EXPECT_EQ(decals.FindObject("spot")->GetSpaceNode()->GetFlag(), 5u);
    EXPECT_THAT(TakeWarnings(), testing::HasSubstr("Decal.TextureID cannot be \"7\""));
    // The transform has the same scale as Place. U runs from 1 to 0, so left and right are swapped
    // compared with kUpright.
    EXPECT_EQ(Letters(), "........ ...gr... ...wb... ........");
}

TEST_F(Decals, AModelGetsOneRoundShadow) {
    scene->GetEnvironment().backgroundColor = kWhite;
    Model &model = Add(ModelFile::Of(Shape::Box({0.25f, 1, 0.5f})), {0, 0.98f, 0});
    model.AddShadowRound({});
    // The shadow has one width for x and z, though the model's differ.
    EXPECT_EQ(model.GetShadowRound()->GetSpaceNode()->GetScale(), Vector3(0.75f, 2, 0.75f));
    model.GetShadowRound()->GetSpaceNode()->Release();

    model.AddShadowRound(math3d::Vector2{8, 4});
    // A second call must neither add another shadow nor change the size of the first. The dark
    // pixel below is 1 unit from the centre, which a shadow 0.75 wide would not reach. The white
    // one is 18 / 8 = 2.25 units down, outside half of the depth of 4.
    model.AddShadowRound({});
    EXPECT_EQ(model.GetSpaceNode()->GetChildCount(), 1);
    EXPECT_EQ(model.GetShadowRound()->GetSpaceNode()->GetWorldPosition(), Vector3());
    const Picture picture = Show();
    EXPECT_EQ(picture.At(64 + 8, 32), Rgb(0x828282, 4));
    EXPECT_EQ(picture.At(64, 32 + 18), Rgb(kWhite));
    model.SetShadowAlpha(0, 128);
    // The alpha of 128 halves the darkening: 255 - 0x82 is 125, and 255 - 0xC0 is 63.
    EXPECT_EQ(Show().At(64 + 8, 32), Rgb(0xC0C0C0, 4));
}

TEST_F(Decals, PixelDecalsColorObjectsInTheirBox) {
    // The renderer only keeps the scene's depth if post-processing is on. This stage changes nothing, because it has no
    // areas.
    ASSERT_TRUE(rig.renderer.InitPostProcess());
    for (const int32_t index : {0, 1}) rig.renderer.SetPostProcessActive("area_blur", true, index);
    // In the left half of the decal's box there is a floor. In the right half, the next surface is far below the box.
    Model &floor = Add(ModelFile::Of(Shape::Box({2, 0.01f, 4}), Paint(0xFFFFFF00)), {-2, 0, 0});
    // This surface is twice as far from the camera as the decal, so its 8 units in x look like 4
    // and fill the two columns right of the floor.
    Add(ModelFile::Of(Shape::Box({4, 0.01f, 8}), Paint(0xFF00FFFF)), {4, -4, 0});
    auto *decal = new PixelDecalObject(texture.get());
    scene->AddObject(decal);
    Place(*decal);
    floor.SetDecalReceivable(true);
    EXPECT_EQ(Letters(), "..yycc.. ..yrcc.. ..ybcc.. ..yycc..");
    decal->SetUV({1, 0}, {0, 1});
    decal->SetColor(0xFF00FFFF);
    // The swapped U brings the right half of the texture onto the floor. Cyan is multiplied in, so
    // green stays green and white turns cyan.
    EXPECT_EQ(Letters(), "..yycc.. ..ygcc.. ..yccc.. ..yycc..");
    EXPECT_EQ(decal->GetColor(), 0xFF00FFFF);
    floor.SetDecalReceivable(false);
    EXPECT_EQ(Letters(), "..yycc.. ..yycc.. ..yycc.. ..yycc..");
    // The floor receives decals again, so that only the scene's switch can hide the decal in the
    // last check.
    floor.SetDecalReceivable(true);
    scene->EnableDecal(false);
    EXPECT_EQ(Letters(), "..yycc.. ..yycc.. ..yycc.. ..yycc..");
}

TEST_F(Decals, UsesPixelDecalsIfEnabledAndSupported) {
    struct Capable : render::Renderer {
        bool IsPixelDecalSupported() const override { return true; }
    } capable;
    DecalObjFactory &factory = DecalObjFactory::Instance();
    // The row with the rig's renderer should stay last, because it also takes the global pointer
    // off the local `capable` before that is destroyed.
    for (const auto &[isOn, renderer, isPixelDecal] :
         {std::tuple<bool, render::IRenderer *, bool>(true, &capable, true),
          {false, &capable, false},
          {true, &rig.renderer, false}}) {
        common::g_interfaces.renderer = renderer;
        factory.EnablePixelDecal(isOn);
        IDecalObject *decal = factory.CreateDecal(texture.get());
        // A decal without a projector is the pixel kind.
        EXPECT_EQ(decal->GetProjector() == nullptr, isPixelDecal);
        decal->Release();
    }
}

// Neither decal is released, so both are still alive at Shutdown, which must count them, with or
// without a texture, and leave none behind.
TEST_F(Decals, ReportsLeaks) {
    EnsureSpaceNode(*world.CreateDecal(texture.get()));
    world.CreateDecal(nullptr);
    DecalObjFactory::Instance().Shutdown();
    EXPECT_EQ(TakeWarnings(), "[WARNING] There're 2 decal object in the factory\n");
    EXPECT_EQ(DecalObjFactory::Instance().GetLiveCount(), 0);
}

} // namespace
} // namespace kivo::tests
