#include "engine/math3d/Angles.h"
#include "engine/render/pipeline/LightBase.h"
#include "engine/render/shadow/IShadowMap.h"
#include "engine/world/model/ModelShadowSet.h"
#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/objects/ILight.h"
#include "engine/world/shadow/ShadowFit.h"
#include "tests/support/AnimFile.h"
#include "tests/support/VectorMatchers.h"
#include "tests/support/heap/HeapCalls.h"
#include "tests/support/world/ModelStage.h"
#include "tests/support/world/Probe.h"

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Matrix;
using math3d::Vector3;

// --- The fits

Vector3 InMap(const ShadowCamera &camera, Vector3 point) {
    TransformPointProjective(point, camera.GetShadowMatrix());
    return point;
}

AABB SeenBy(const Matrix &light, AABB box) {
    box.TransformRotation(Inverted(light));
    return box;
}

Matrix Viewer(const Vector3 &position, const Vector3 &forward) {
    Matrix matrix;
    matrix.MakeOrient(forward, {0, 1, 0});
    matrix.SetRow(3, position);
    return matrix;
}

TEST(ShadowFit, OrthographicFitsCoverTheirBounds) {
    const AABB box = {{12, 1, 24}, {8, -1, 16}, {2, 1, 4}};
    const ShadowCamera along = FitBox(box, math3d::kIdentity, {});
    EXPECT_THAT(InMap(along, box.min), IsNear({-1, -1, 50.f / 308}));
    EXPECT_THAT(InMap(along, box.max), IsNear({1, 1, 58.f / 308}));
    EXPECT_THAT(InMap(FitBox(box, math3d::kIdentity, {60, 50, 142}), {10, 0, 16}), IsNear({0, 0, 0.1f}));
    // Seen from straight above, x points up.
    const Matrix down = MakeLightOrient({0, -1, 0});
    EXPECT_THAT(InMap(FitBox(SeenBy(down, box), down, {}), {12, 1, 20}), IsNear({0, 1, 50.f / 302}));
    EXPECT_THAT(InMap(FitSphere({{10, 0, 20}, 32}, {0, 0, 1}), {42, -32, -12}), IsNear({1, -1, 50.f / 228}));
    // The box is flat, and seen from its edge.
    EXPECT_THAT(InMap(FitBox({{1, 0, 1}, {-1, 0, -1}, {1, 0, 1}}, math3d::kIdentity, {}), {}),
                IsNear({0, 0, 51.f / 302}));
}

TEST(ShadowFit, PerspectiveFitsFavorNearObjects) {
    const Matrix viewer = Viewer({}, {0, 0, 1});
    const Vector3 down = {0, -1, 0};
    // With n = 20 and D = 60, the near plane is at 20 + sqrt(20 * 80) = 60, and the far plane at 120.
    const Matrix light = MakeLightOrient(down);
    const AABB casters = SeenBy(light, {{10, 5, 70}, {-10, -5, 10}, {10, 5, 30}});
    const ShadowCamera box = *FitBoxInPerspective(casters, light, {}, viewer, 1);
    EXPECT_THAT(InMap(box, {10, 5, 10}), IsNear({1, -1, 0.1f / 52.2f}));
    EXPECT_THAT(InMap(box, {10, 0, 70}), IsNear({0.5f, 1, 1.1f / 52.2f}));
    const ShadowCamera sphere = *FitSphereInPerspective({{0, 0, 50}, 30}, down, viewer, 1);
    EXPECT_THAT(InMap(sphere, {0, 0, 50}), IsNear({0, 1.f / 3, 0.5f}));
    EXPECT_THAT(InMap(sphere, {30, 0, 50}), IsNear({std::sqrt(8.f) / 3, 1.f / 3, 0.5f}));
    EXPECT_NEAR(InMap(*FitSphereInPerspective({{0, 0, 50}, 30}, down, viewer, 2), {0, 0, 50}).y, 0.2f, 1e-4);

    // All points on a ray of light use the same texel.
    const Vector3 slant = Vector3{1, -2, 1}.Normalized();
    const ShadowCamera slanted = *FitSphereInPerspective({{0, 0, 50}, 30}, slant, viewer, 1);
    const Vector3 first = InMap(slanted, {0, 0, 50}), second = InMap(slanted, Vector3{0, 0, 50} + slant * 9);
    EXPECT_THAT(first, IsNear({second.x, second.y, first.z}));
    EXPECT_GT(second.z, first.z);
    EXPECT_FALSE(FitSphereInPerspective({{0, 0, 50}, 30}, {0, 0.0005f, 1}, viewer, 1));
}

// If the texels moved, the edges of all shadows would flicker. The day lasts ten minutes at 60 frames per second, and
// the viewer walks.
TEST(ShadowFit, TexelsStayInPlaceWhileTheSunMoves) {
    constexpr float kStep = 1.7e-4f, kHalfSide = 512;
    for (const float start : {0.f, 500.f, 10000.f}) {
        for (const bool inBox : {false, true}) {
            ShadowCamera before;
            for (int frame = 0; frame < 3000; ++frame) {
                const float angle = 0.3f + kStep * float(frame);
                const Vector3 direction = Vector3{std::cos(angle), -std::sin(angle), 0.3f}.Normalized();
                const Vector3 position = {start + 0.05f * float(frame), 0, start / 2}, reach = {20, 5, 20};
                const AABB box = {position + reach, position - reach, reach};
                const Matrix light = MakeLightOrient(direction);
                const ShadowCamera now = inBox ? FitBox(SeenBy(light, box), light, {}, before.center)
                                               : FitSphere({position, 26}, direction, before.center);
                const Vector3 displacement = (InMap(now, position) - InMap(before, position)) * kHalfSide;
                const bool isNewSize = now.projection.m[0][0] != before.projection.m[0][0] ||
                                       now.projection.m[1][1] != before.projection.m[1][1];
                before = now;
                if (isNewSize) continue;
                ASSERT_NEAR(displacement.x, std::round(displacement.x), 0.1f) << start << inBox << frame;
                ASSERT_NEAR(displacement.y, std::round(displacement.y), 0.1f) << start << inBox << frame;
            }
        }
    }
}

// --- Pictures

// A white wall fills the picture. The light is red and comes from the left at 45 degrees. The ambient light is green.
class ShadowTest : public ModelStage {
protected:
    ShadowTest() {
        rig.renderer.EnableShadowMap(true);
        scene->SetAmbientColor(kGreen);
        wall = &Add(ModelFile::Of(Shape::Quad({}, {8, 0, 0}, {0, 4, 0}, 8), Paint(kWhite)));
        wall->SetReceiveShadow(true);
        ModelFile file = ModelFile::Of(Shape::Box({0.2f, 0.2f, 0.05f}), Paint(kBlue));
        file.attributes["HwInstancingEnable"] = true;
        Save("block", file);
    }
    ~ShadowTest() override { rig.renderer.EnableShadowMap(false); }

    ILight &AddLight(LightType type) {
        ILight &light = *scene->CreateLight(type);
        light.SetDiffuse({1, 0, 0, 1});
        light.SetIntensity(20);
        light.SetDirection({1, 0, 1});
        light.SetShadowCasterInfo(0, 0);
        light.SetShadowDepthBias(0.0002f);
        light.SetUsage(LightUse::kRealtime | LightUse::kShadow);
        return light;
    }
    // Position of a block whose shadow falls on this letter of the second row. The block itself does not cover the
    // center of any letter.
    static Vector3 Before(int column) { return Cell(column, 1) - Vector3{1, 0, 1}; }
    Model &AddCaster(const Vector3 &position) {
        Model &block = Add("block.gim", position);
        block.SetCastShadow(true);
        return block;
    }
    std::string Shadows() { return Show().Letters(8, 4).substr(9, 8); }

    Model *wall;
};

TEST_F(ShadowTest, AllFitsGiveTheCorrectShadow) {
    ILight &sun = AddLight(LightType::Directional);
    Model &first = AddCaster(Before(3)), &second = AddCaster(Before(6));
    for (const float radius : {0.f, 5e-5f, 9.f}) {
        for (const bool inPerspective : {false, true}) {
            sun.SetShadowCasterInfo(4, radius);
            sun.SetLispsmEnable(inPerspective);
            const Picture picture = Show();
            EXPECT_EQ(picture.Letters(8, 4), "yyyyyyyy yyygyygy yyyyyyyy yyyyyyyy") << radius << inPerspective;
            EXPECT_LT(picture.Count(kGreen), 120) << "the wall shades itself " << radius << inPerspective;
        }
    }
    size_t calls = 0;
    rig.Show([&] { calls = heapCalls, world.Render(0), calls = heapCalls - calls; });
    EXPECT_EQ(calls, 0);

    // There is no perspective fit if the camera looks in the direction of the light.
    sun.SetDirection({0, 0, 1});
    first.GetSpaceNode()->SetPosition(Cell(6, 1) - Vector3{0, 0, 1});
    EXPECT_EQ(Shadows(), "yyyyyygy");
    wall->SetReceiveShadow(false);
    EXPECT_EQ(Shadows(), "yyyyyyyy");
    wall->SetReceiveShadow(true);
    SafeReleaseWithChildren(first);
    SafeReleaseWithChildren(second);
    sun.SetShadowCasterInfo(0, 0);
    EXPECT_EQ(Show().Count(kGreen), 0);
}

TEST_F(ShadowTest, EachSceneCanHaveOneSunAndManyLamps) {
    AddLight(LightType::Directional);
    for (int i = 0; i < 2; ++i) AddLight(LightType::Point);
    IScene &other = *world.CreateScene({});
    other.CreateLight(LightType::Directional)->SetUsage(LightUse::kRealtime | LightUse::kShadow);
    EXPECT_EQ(TakeWarnings(), "");
    AddLight(LightType::Directional);
    EXPECT_THAT(TakeWarnings(), testing::HasSubstr("there are more than 1 dynamic shadowmap in the scene, 2"));
    other.Release();
}

TEST_F(ShadowTest, TheViewFitUsesFlagsAndTheSphereFitDistance) {
    ILight &sun = AddLight(LightType::Directional);
    AddCaster(Before(6));
    Add("block.gim", Before(3));
    EXPECT_EQ(Shadows(), "yyyyyygy");
    sun.SetShadowCasterInfo(3, 4.1f); // the distance to the first block is 4.12, although a part of it is in the map
    EXPECT_EQ(Shadows(), "yyygyyyy");

    // Only the view fit uses these settings.
    utils::XmlDoc settings;
    settings.LoadFromMemory("<kivo><render ShadowMapLightDistanceOffset='200' ShadowMapFarClipZ='200.5'/></kivo>");
    world.ReadSettings(&settings);
    EXPECT_EQ(Shadows(), "yyygyyyy");
    sun.SetShadowCasterInfo(0, 0);
    EXPECT_EQ(Shadows(), "yyyyyyyy");
}

TEST_F(ShadowTest, DrawsEachInstanceOnce) {
    ILight &sun = AddLight(LightType::Directional);
    std::vector<render::InstanceRecord> places(3);
    for (size_t i = 0; const Vector3 at : {Before(3), Before(6), Vector3{0, 0, -50}})
        places[i++].world.MakeTranslation(at.x, at.y, at.z);
    Model &blocks = AddCaster({0, 0, -50});
    blocks.SetInstances(places);
    for (const InstanceType type : {InstanceType::None, InstanceType::LightMapped}) {
        for (const float radius : {0.f, 9.f}) {
            blocks.SetInstanceType(type);
            sun.SetShadowCasterInfo(4, radius);
            int32_t casters = 0;
            const Picture picture = rig.Show([&] {
                world.Render(0);
                casters = sun.GetRenderLight().GetShadowMap()->GetSceneContext()->GetItemCount();
            });
            EXPECT_EQ(picture.Letters(8, 4).substr(9, 8), "yyygyygy");
            EXPECT_EQ(casters, radius ? 2 : 1); // the wall is a caster too
        }
    }

    // The same, with the models drawn as instances.
    SafeReleaseWithChildren(blocks);
    g_worldSettings.hardwareInstancing = true;
    Model &leader = Add("block.gim", Before(6));
    Add("block.gim", Before(3));
    sun.SetShadowCasterInfo(3, 4.1f);
    const Picture picture = Show();
    EXPECT_EQ(picture.Letters(8, 4).substr(9, 8), "yyygyyyy");
    EXPECT_TRUE(leader.IsInstanced());
    EXPECT_EQ(picture.At(106, 21), Rgb(0));
    EXPECT_EQ(picture.At(42, 21), Rgb(0));
}

TEST_F(ShadowTest, CharactersCastTheShadowOfTheirPose) {
    ILight &sun = AddLight(LightType::Directional);
    // A model with three blocks. Its pose moves the middle one two letters to the right.
    const auto block = [](int column) { return Shape::Box({0.2f, 0.2f, 0.05f}).Moved(Before(column) - Before(4)); };
    ModelFile file = ModelFile::Of(block(2), Paint(kBlue))
                         .Add(block(6), Paint(kBlue), "right")
                         .Add(block(3).OnBone(1), Paint(kBlue), "hand");
    file.mesh.bones = {{"root"}, Bone::At("hand", 0, {})};
    file.sections = {{"GisFiles", {}, {}, {{"Gis", {{"value", "hero.gis"}}}}}};
    const AnimFile anims = {{{"reach", {0, 100}, {{"hand", {.positions = {{4, 0, 0}, {4, 0, 0}}}}}, false}}};
    anims.Save(rig.folder.Path() / "hero");

    for (const bool onGpu : {true, false}) {
        for (const float radius : {0.f, 9.f}) {
            SCOPED_TRACE(testing::Message() << onGpu << ' ' << radius);
            world.EnableGpuSkin(onGpu);
            sun.SetShadowCasterInfo(4, radius);
            ModelSkeletal &hero = *ModelSkeletal::Of(&Add(file, Before(4)));
            hero.SetCastShadow(true);
            EXPECT_EQ(Shadows(), "yyggyygy");
            hero.PlayAnimation(0);
            EXPECT_EQ(Shadows(), "yygyyggy");
            hero.SetVisible(false);
            EXPECT_EQ(Shadows(), "yyyyyyyy");
            SafeReleaseWithChildren(hero);
        }
    }
}

TEST_F(ShadowTest, PointLightsCastShadowsFromOutsideTheView) {
    scene->CreateLight(LightType::Directional)->SetIntensity(0);
    ILight &lamp = AddLight(LightType::Point);
    lamp.SetRange(30);
    lamp.SetShadowDuplex(true);
    lamp.SetShadowDepthBias(0.002f);
    lamp.GetSpaceNode()->SetPosition({1, 3, -8});
    Model &block = AddCaster({1, 2, -2});
    EXPECT_EQ(Shadows(), "yyyygyyy");
    lamp.SetShadowBias({2, 0, 0});
    EXPECT_EQ(Shadows(), "yyygyyyy");
    block.SetCastShadow(false);
    EXPECT_EQ(Show().Count(kGreen), 0);
}

TEST_F(ShadowTest, OnlyLampsWithVisibleShadowsHaveATexture) {
    ILight *near = &AddLight(LightType::Point), *far = &AddLight(LightType::Point);
    AddCaster(Before(3));
    const auto hasTexture = [](const ILight *lamp) {
        return lamp->GetRenderLight().GetShadowMap()->GetShadowTexture() != nullptr;
    };
    for (int round = 0; round < 2; ++round) {
        near->GetSpaceNode()->SetPosition({0, 0, -1});
        far->GetSpaceNode()->SetPosition({0, 0, -2});
        for (int frame = 0; frame < 62; ++frame) Show();
        EXPECT_TRUE(hasTexture(near) && !hasTexture(far));
        std::swap(near, far);
    }
}

TEST_F(ShadowTest, WithTwentyLightsEachObjectShowsShadowsOfItsLamp) {
    SafeReleaseWithChildren(*wall);
    for (const float x : {-5.f, 5.f}) {
        Add(ModelFile::Of(Shape::Quad({}, {3, 0, 0}, {0, 4, 0}, 8), Paint(kWhite)), {x, 0, 4}).SetReceiveShadow(true);
        AddCaster({x - 1, 1, 3});
        ILight &lamp = AddLight(LightType::Point);
        lamp.SetGlobal(false);
        lamp.SetRange(4.9f);
        lamp.SetShadowDepthBias(0.002f);
        lamp.SetShadowDuplex(true);
        lamp.GetSpaceNode()->SetPosition({x, 1, 2});
    }
    for (int i = 0; i < 18; ++i) {
        ILight &idle = AddLight(LightType::Point);
        idle.SetGlobal(false);
        idle.SetRange(0.1f);
        idle.GetSpaceNode()->SetPosition({0, 0, 2});
    }
    EXPECT_EQ(Shadows(), "gyy..gyy");
}

TEST_F(ShadowTest, ShadowsStayWhenTheirObjectLeavesTheView) {
    SafeReleaseWithChildren(*wall);
    Add(ModelFile::Of(Shape::Quad({}, {20, 0, 0}, {0, 0, 20}, 8), Paint(kWhite)), {}).SetReceiveShadow(true);
    Add(ModelFile::Of(Shape::Box({0.4f, 1.8f, 0.4f}), Paint(kBlue)), {-8, 1.8f, 0}).SetCastShadow(true);
    ILight &sun = AddLight(LightType::Directional);
    sun.SetDirection(Vector3{1, -0.3f, 0}.Normalized());
    const Vector3 shaded = {-0.5f, 0, 0}, beside = {-0.5f, 0, 1.5f};
    for (const float radius : {0.f, 12.f}) {
        for (const bool inPerspective : {false, true}) {
            sun.SetShadowCasterInfo(4, radius);
            sun.SetLispsmEnable(inPerspective);
            int seen = 0;
            for (int degrees = -80; degrees < 80; degrees += 10) {
                const float angle = float(degrees) * math3d::kRadiansPerDegree;
                const Vector3 forward = {std::sin(angle), 0, std::cos(angle)};
                camera->GetSpaceNode()->SetWorldOrientation({0, 1.7f, -3}, forward, {0, 1, 0});
                const Picture picture = Show();
                for (const bool isShaded : {false, true}) {
                    math3d::Vector2 pixel;
                    if (!camera->WorldToScreen(isShaded ? shaded : beside, pixel, 0)) continue;
                    if (std::abs(pixel.x - 64) > 62 || std::abs(pixel.y - 32) > 30) continue;
                    ++seen;
                    EXPECT_EQ(picture.At(uint32_t(pixel.x), uint32_t(pixel.y)), Rgb(isShaded ? kGreen : 0xFFFF00, 60))
                        << degrees << ' ' << radius << inPerspective;
                }
            }
            EXPECT_GT(seen, 20);
        }
    }
}

// Views of a split screen use two cameras, or move one camera between the players. Each view draws the shadow map
// again.
TEST_F(ShadowTest, TexelsStayInPlaceForEachViewer) {
    struct View {
        Vector3 position, forward, texel = {};
    } views[] = {{{3, 0, 4}, {0, 0, 1}}, {{40, 0, -60}, {0, 0, -1}}};
    ICamera *const second = scene->CreateCamera(false);
    ILight &sun = AddLight(LightType::Directional);
    for (const View &view : views) AddCaster(view.position).GetSpaceNode()->SetScale({10, 10, 10});
    for (const auto &[radius, cameras] : {std::pair(9.f, std::array{camera, second}),
                                          {0.f, {camera, second}},
                                          {9.f, {camera, camera}},
                                          {0.f, {camera, camera}}}) {
        sun.SetShadowCasterInfo(4, radius);
        for (int frame = 0; frame < 40; ++frame) {
            const Vector3 offset = frame == 20 ? Vector3{-27.7f, 0.3f, 55.5f} : Vector3();
            scene->TranslateAll(offset);
            sun.SetDirection({1, -1, 1.7e-4f * float(frame)});
            for (View &view : views) {
                ICamera &eye = *cameras[size_t(&view - views)];
                eye.GetSpaceNode()->SetWorldOrientation(view.position + offset - view.forward * 5, view.forward,
                                                        {0, 1, 0});
                scene->SetActiveCamera(&eye);
                Show();
                const auto &light = static_cast<const render::LightBase &>(sun.GetRenderLight());
                const Vector3 texel = Transformed(view.position += offset, light.GetLightMatrix0()) * 512;
                const Vector3 displacement = texel - std::exchange(view.texel, texel);
                if (frame == 0) continue;
                EXPECT_NEAR(displacement.x, std::round(displacement.x), 0.2f) << radius << ' ' << frame;
                EXPECT_NEAR(displacement.y, std::round(displacement.y), 0.2f) << radius << ' ' << frame;
            }
        }
    }
}

// The sun is low, and the only objects in view are in a village far ahead.
TEST_F(ShadowTest, ObjectsBehindTheViewerCastShadowsIntoTheView) {
    SafeReleaseWithChildren(*wall);
    Add(ModelFile::Of(Shape::Quad({}, {400, 0, 0}, {0, 0, 400}, 8), Paint(kWhite)), {}).SetReceiveShadow(true);
    const auto add = [&](const Vector3 &half, const Vector3 &position) -> Model & {
        Model &model = Add(ModelFile::Of(Shape::Box(half), Paint(kBlue)), position);
        model.SetCastShadow(true);
        return model;
    };
    add({0.5f, 4, 0.5f}, {0, 4, -9});
    Model &village = add({6, 4, 6}, {});
    ILight &sun = AddLight(LightType::Directional);
    sun.SetDirection(Vector3{0, -0.4f, 1}.Normalized());
    camera->GetSpaceNode()->SetWorldOrientation({0, 1.7f, 0}, {0, -0.2f, 1}, {0, 1, 0});
    for (const float ahead : {60.f, 120.f, 250.f}) {
        village.GetSpaceNode()->SetPosition({ahead / 3, 4, ahead});
        const Picture picture = Show();
        for (const bool isShaded : {false, true}) {
            math3d::Vector2 pixel;
            ASSERT_TRUE(camera->WorldToScreen({isShaded ? 0.f : 2.f, 0, 5}, pixel, 0));
            EXPECT_EQ(picture.At(uint32_t(pixel.x), uint32_t(pixel.y)), Rgb(isShaded ? kGreen : 0xFFFF00, 60)) << ahead;
        }
    }
}

// The viewer is on a roof or a cliff. The shadow of the object behind the viewer could fall into the valley.
TEST_F(ShadowTest, ObjectsBehindTheViewerDoNotReduceTheSharpness) {
    wall->GetSpaceNode()->SetPosition({0, 0, 900});
    Add(ModelFile::Of(Shape::Box({30, 0.1f, 30}), Paint(kWhite)), {0, -40, 30}).SetReceiveShadow(true);
    Add(ModelFile::Of(Shape::Box({10, 20, 10}), Paint(kWhite)), {0, -22, 4}).SetReceiveShadow(true);
    ILight &sun = AddLight(LightType::Directional);
    sun.SetDirection({0.6f, -0.5f, 0.6f});
    AddCaster({0, -1.8f, 4});
    Model &second = AddCaster({-1.5f, -1.8f, 5});
    const auto measure = [&] {
        Show();
        const Matrix &toMap = static_cast<const render::LightBase &>(sun.GetRenderLight()).GetLightMatrix0();
        return 2 / Vector3{toMap.m[0][0], toMap.m[1][0], toMap.m[2][0]}.Length();
    };
    const float before = measure();
    second.GetSpaceNode()->SetPosition({-1.5f, -1.8f, -2});
    EXPECT_LT(measure(), 3 * before);
}

// A large box surrounds the scene. Its outside blocks the light, but the camera does not see it from inside.
TEST_F(ShadowTest, ASkyModelDoesNotBlockTheSun) {
    ILight &sun = AddLight(LightType::Directional);
    sun.SetDirection({0.3f, -1, 0.5f});
    const auto isLit = [&] { return Show().Count(0xFFFF00) > 128 * 64 / 4; };
    for (const bool inPerspective : {false, true}) {
        sun.SetLispsmEnable(inPerspective);
        for (const auto &[half, middle, isSky] :
             {std::tuple<Vector3, float, bool>{{300, 300, 300}, 0, true}, // surrounds everything
              {{100, 50, 100}, 50, true},                                 // only above the ground
              {{400, 1, 400}, 200, true},                                 // clouds
              {{100, 22, 100}, 22, false},
              {{30, 100, 30}, 100, false}}) {
            sun.SetShadowCasterInfo(20, 26);
            Model &model = Add(ModelFile::Of(Shape::Box(half).Moved({0, middle, 0}), Paint(kBlue)), {});
            EXPECT_EQ(isLit(), isSky) << half.x << ' ' << half.y << ' ' << inPerspective;
            SafeReleaseWithChildren(model);
            EXPECT_TRUE(isLit());
        }
    }
}

TEST_F(ShadowTest, DisablingShadowsKeepsTheSettings) {
    AddLight(LightType::Directional).SetShadowCasterInfo(0, 0);
    AddCaster(Before(3));
    EXPECT_EQ(Shadows(), "yyygyyyy");
    world.EnableShadowMap(false);
    EXPECT_EQ(Shadows(), "yyyyyyyy");
    world.EnableShadowMap(true);
    EXPECT_EQ(Shadows(), "yyygyyyy");

    // Settings and objects that are created while shadow maps are off.
    world.EnableShadowMap(false);
    scene->Release();
    scene = NewScene();
    world.SetActiveScene(scene);
    scene->SetAmbientColor(kGreen);
    wall = &Add(ModelFile::Of(Shape::Quad({}, {8, 0, 0}, {0, 4, 0}, 8), Paint(kWhite)));
    wall->SetReceiveShadow(true);
    ILight &sun = AddLight(LightType::Directional);
    AddCaster(Before(6));
    EXPECT_EQ(Shadows(), "yyyyyyyy");
    world.EnableShadowMap(true);
    EXPECT_EQ(Shadows(), "yyyyyygy");
    world.EnableShadowMap(false);
    sun.SetUsage(LightUse::kRealtime);
    world.EnableShadowMap(true);
    EXPECT_EQ(Shadows(), "yyyyyyyy");
}

TEST_F(ShadowTest, StoresPlanarShadows) {
    ILight &sun = AddLight(LightType::Directional), &other = *scene->CreateLight(LightType::Point);
    const int32_t gone = other.GetIndex();
    wall->AddShadow({{0, 1, 0}, 0}, sun, 0);
    wall->SetVisible(false);
    wall->AddShadow({{0, 1, 0}, 0.00005f}, other, 0);
    for (int i = 0; i < 9; ++i) wall->AddShadow({{0, 1, 0}, float(i)}, sun, 1);
    SafeReleaseWithChildren(other);
    wall->SetShadowAlpha(sun.GetIndex(), 255);
    wall->SetShadowAlpha(gone, 51);

    const ModelShadowSet &set = *wall->GetPlanarShadows();
    ASSERT_EQ(set.GetShadows().size(), 8);
    EXPECT_EQ(set.GetPlanes().size(), 7);
    for (size_t i = 0; i < 3; ++i) {
        float alpha = 0;
        set.GetShadows()[i].values->GetFloat("Alpha", alpha);
        EXPECT_EQ(alpha, i == 1 ? 0.2f : 1);
        EXPECT_EQ(set.GetShadows()[i].plane, i / 2);
        EXPECT_FALSE(set.GetShadows()[i].isShown);
    }
    wall->ClearShadows();
    EXPECT_TRUE(set.GetShadows().empty() && set.GetPlanes().empty());
}

} // namespace
} // namespace kivo::world
