// Draws scenes with the real renderer, and checks the pixels.

#include "engine/math3d/Line.h"
#include "engine/world/World.h"
#include "engine/world/WorldState.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/scene/SceneEnvironment.h"
#include "tests/engine/render/RendererRig.h"
#include "tests/support/world/FakeModel.h"
#include "tests/support/world/Square.h"

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Vector2;
using math3d::Vector3;

// The top byte is alpha, followed by red, green and blue.
constexpr uint32_t kRed = 0xFFFF0000, kGreen = 0xFF00FF00, kBlue = 0xFF0000FF;

// At a depth of 4, the window shows 16 x 8 units, and a square fills one of its 8 x 4 letters.
class PictureTest : public testing::Test {
protected:
    PictureTest() {
        EXPECT_TRUE(world.Init(30));
        scene = NewScene();
        camera = scene->GetActiveCamera();
        world.SetActiveScene(scene);
    }
    ~PictureTest() override {
        // A test that has released the scene sets the pointer to null. Warnings are read last, so
        // that those from the shutdown count as well.
        if (scene) scene->Release();
        world.Shutdown();
        g_worldSettings = {};
        EXPECT_EQ(rig.GetWarnings(), "");
    }

    IScene *NewScene() {
        IScene *made = world.CreateScene({});
        made->GetEnvironment().backgroundColor = 0xFF000000;
        ICamera *eye = made->CreateCamera(true);
        // At 90 degrees, a depth of 4 shows 4 units above and below the centre. The window is
        // twice as wide as high, so one unit there is 8 pixels.
        eye->SetPerspect(90, eye->GetAspect(), 0, 0);
        return made;
    }
    template <class Base = Probe>
    Base &Add(uint32_t color, const Vector3 &position) {
        return Place(*scene, new Square<Base>(color), position);
    }
    Picture Show() {
        // The update runs before the frame begins, so changes made by a test are in place when the
        // world is drawn.
        world.Update(0);
        return rig.Show([&] { world.Render(0); });
    }

    render::RendererRig rig{128, 64};
    World &world = World::Instance();
    IScene *scene;
    ICamera *camera;
};

TEST_F(PictureTest, TheActiveSceneShowsItsBackground) {
    EXPECT_TRUE(g_worldSettings.gpuSkin);
    EXPECT_EQ(world.GetSharedTexture()->GetSize(), (render::TextureSize{1, 1}));
    // This scene is made without the helper and keeps the default background, which is the
    // 0xAAAA4A expected below.
    IScene *other = world.CreateScene({});
    other->CreateCamera(true);
    scene->GetEnvironment().backgroundColor = 0xFF204060;
    EXPECT_EQ(Show().Count(0x204060), 128u * 64);
    world.SetActiveScene(other);
    EXPECT_EQ(Show().Count(0xAAAA4A), 128u * 64);
    other->Release();
    // Releasing the active scene leaves nothing to draw, and the window is black.
    EXPECT_EQ(Show().Count(0), 128u * 64);
}

TEST_F(PictureTest, ObjectsAppearWhereTheCameraProjectsThem) {
    Probe &red = Add(kRed, {-5, 3, 4});
    Add(kGreen, {3, -1, 4});
    // Twice as far away, it projects to (6, -2) / 2 = (3, -1), the centre of the green square, at
    // half the size.
    Add(kBlue, {6, -2, 8}); // hidden by the green square
    Add(kBlue, {0, 0, -4});
    Picture picture = Show();
    EXPECT_EQ(picture.Letters(8, 4), ".r...... ........ .....g.. ........");
    EXPECT_EQ(picture.Count(0), 128u * 64 - 2 * 16 * 16);

    Vector2 pixel;
    EXPECT_TRUE(camera->WorldToScreen({-5, 3, 4}, pixel, render::kBackBuffer));
    // From the centre of the window at (64, 32), x is 64 - 5 * 8 = 24 and y is 32 - 3 * 8 = 8, as
    // y points down on the screen.
    EXPECT_EQ(pixel, (Vector2{24, 8}));
    EXPECT_FALSE(camera->WorldToScreen({0, 0, -4}, pixel, render::kBackBuffer));

    red.SetVisible(false);
    camera->GetSpaceNode()->SetPosition({2, 0, 0});
    EXPECT_EQ(Show().Letters(8, 4), "........ ........ ....g... ........");
    red.SetVisible(true);
    EXPECT_EQ(Show().Letters(8, 4), "r....... ........ ....g... ........");
}

TEST_F(PictureTest, SortsTransparentObjects) {
    Probe &red = Add(0x80FF0000, {0, 0, 4});
    Add(0x800000FF, {0, 0, 5});
    // The farther blue is drawn first although it was added last: blending at one half gives blue
    // 0x40, then red 0x80 on top. With red behind, the two values swap.
    EXPECT_EQ(Show().At(64, 32), Rgb(0x800040, 2));
    red.GetSpaceNode()->SetPosition({0, 0, 6});
    EXPECT_EQ(Show().At(64, 32), Rgb(0x400080, 2));
}

TEST_F(PictureTest, BillboardsAreVisibleFromAllSides) {
    ISpaceNode &node = *Add(kRed, {0, 0, 4}).GetSpaceNode();
    // A turn of 2.5 radians around the square is more than a quarter turn, so the camera looks at
    // its back, which is not drawn.
    camera->RotateY(2.5f, 4);
    EXPECT_EQ(Show().Count(kRed), 0u);
    node.SetBillboardType(BillboardType::Standard);
    EXPECT_EQ(Show().Count(kRed), 16u * 16);
}

TEST_F(PictureTest, PickingMatchesThePixels) {
    FakeModel &model = Add<FakeModel>(kRed, {3, -1, 4});
    model.preciseRadius = 0.01f;
    camera->GetSpaceNode()->SetPosition({2, 0, 0});
    ASSERT_EQ(Show().At(72, 40), Rgb(kRed));
    Vector3 point;
    // The pixel is 8 to the right of and 8 below the centre, one unit each at depth 4. With the
    // camera at x = 2, that is the model's centre, (3, -1, 4), which even a precise radius of 0.01
    // includes.
    EXPECT_EQ(scene->PickModelByCamera({72, 40}, point, {}).model, &model);
    EXPECT_TRUE(point.IsEqual({3, -1, 4}, 0.02f));
    EXPECT_EQ(scene->PickModelByCamera({72, 24}, point, {}).model, nullptr);
}

// All instances look like the first one of their group, which shows which models are in the same group.
TEST_F(PictureTest, EqualModelsAreDrawnAsInstances) {
    // Only the addresses of these variables matter: they identify meshes and materials, and equal
    // values do not make them equal.
    const int mesh = 0, otherMesh = 0, materials = 0, otherMaterials = 0;
    const struct {
        uint32_t color;
        InstanceBatch batch;
    } models[] = {
        {kRed, {1, &mesh, &materials}},       {kGreen, {2, &mesh, &materials}},
        {kBlue, {1, &otherMesh, &materials}}, {0xFFFFFFFF, {1, &mesh, &otherMaterials}},
        {kBlue, {1, &mesh, &materials}},      {kRed, {2, &mesh, &materials}},
        {kGreen, {0, &mesh, &materials}},     {kBlue, {0, &mesh, &materials}},
    };
    for (const auto &row : models) {
        FakeModel &model = Add<FakeModel>(row.color, {float(&row - models) * 2 - 7, 3, 4});
        model.isInstanced = true;
        model.batch = row.batch;
    }
    // More instances than a block of spheres can have. The one that was added last is far from the others.
    auto *forest = new Square<FakeModel>(0xFFFFFF00);
    for (int i = 0; i < 1500; ++i) forest->instances.emplace_back().MakeTranslation(i % 2 ? -7 : 900, -3, 4);
    for (int i = 0; i < 1500; ++i) forest->instances.emplace_back().MakeTranslation(-5, -3, 4);
    forest->instances.emplace_back().MakeTranslation(7, -3, 4);
    Place(*scene, forest, {0, 0, 4});
    // The fifth model takes the red of the first and the sixth the green of the second, as all
    // three batch fields match. The last two match each other but have 0 in the first field, and
    // are drawn separately. The forest appears at x = -7, -5 and 7, which shows that its instances
    // are in world space and are culled one by one.
    EXPECT_EQ(Show().Letters(8, 4), "rgbwrggb ........ ........ yy.....y");
}

TEST_F(PictureTest, AnotherSceneCanBeDrawnIntoAViewport) {
    // At a depth of 1.5, the window shows 6 x 3 units, so this square covers it all and is nearer
    // than the green one.
    Add(kRed, {0, 0, 1.5f}).GetSpaceNode()->SetScale({9, 9, 1});
    IScene *inset = NewScene();
    Place(*inset, new Square<Probe>(kGreen), {0, 0, 4}).GetSpaceNode()->SetScale({20, 20, 1});
    const render::Viewport corner = {96, 0, 32, 16};
    const auto show = [&](bool clearDepth) {
        return rig.Show([&] {
            world.Render(0);
            inset->Render({.viewport = &corner, .clearDepth = clearDepth});
        });
    };
    EXPECT_EQ(show(true).Letters(4, 4), "rrrg rrrr rrrr rrrr");
    // Without clearing, the depth left by the red square hides the green one, which is farther
    // away.
    EXPECT_EQ(show(false).Letters(4, 4), "rrrr rrrr rrrr rrrr");
    inset->Release();
}

TEST_F(PictureTest, SkipsObjectsDestroyedBeforeTheFrameIsDrawn) {
    Probe &red = Add(kRed, {-7, 3, 4});
    Add(kGreen, {-5, 3, 4});
    // Render only collects the work, and the callback destroys something before the rig draws the
    // frame. What was collected must not be used after its owner is gone.
    const auto showWithout = [&](auto destroy) { return rig.Show([&] { world.Render(0), destroy(); }).Letters(8, 4); };
    EXPECT_EQ(showWithout([&] { SafeReleaseWithChildren(red); }), ".g...... ........ ........ ........");
    EXPECT_EQ(showWithout([&] { SafeReleaseWithChildren(*camera); }), "........ ........ ........ ........");
    // The active camera was destroyed above, and without a new one the next picture would be empty
    // for that reason alone.
    scene->CreateCamera(true);
    EXPECT_EQ(showWithout([&] { std::exchange(scene, nullptr)->Release(); }), "........ ........ ........ ........");
}

} // namespace
} // namespace kivo::world
