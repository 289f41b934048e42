// Checks what a scene passes to its objects and to the renderer in a frame. PictureTest.cpp checks the pixels.

#include "engine/world/objects/ILight.h"
#include "tests/support/heap/HeapCalls.h"
#include "tests/support/world/FakeModel.h"
#include "tests/support/world/WorldFixture.h"

#include <limits>

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Vector3;

// Records the steps that a scene asks of its objects during a frame. An object writes only the
// events named in Add(), which keeps the expected strings short, and Frame() returns the entries
// of one frame and empties the journal.
class ViewTest : public WorldTest {
protected:
    template <class Object = Probe>
    Object &Add(const char *name, const Vector3 &position, std::vector<std::string_view> events = {"opaque"}) {
        Object &object = Place(*scene, new Object(name), position);
        object.Record(journal, events);
        return object;
    }
    std::string Frame() {
        scene->Render();
        return journal.Take();
    }

    // Initialized after the base class, so the scene already exists when the camera is added to
    // it.
    ICamera &camera = AddCamera();
};

TEST_F(ViewTest, RunsTheStepsOfAFrameInOrder) {
    const std::vector<std::string_view> all = {"prepare", "lights", "opaque", "extra", "transparent"};
    // A collected model stays out of the common steps. It goes through its own steps at the end of
    // the frame, after the render dependencies.
    Add<FakeModel>("fog", {0, 0, 10}, all).flags = IModel::kCollected;
    Add<FakeModel>("batch", {0, 0, 10}, {"opaque"}).isInstanced = true;
    Add<FakeModel>("model", {0, 0, 10}, all).isTransparent = true;
    Add("probe", {0, 0, 10}, all);
    struct Dependency : IScene::IRenderDependency {
        Dependency(Journal &journal, const char *name) : journal(journal), name(name) {}
        void Render() override { journal.Write(name, "render"); }
        Journal &journal;
        const char *name;
    } a(journal, "a"), b(journal, "b");
    EXPECT_TRUE(scene->AddRenderDependency(&a) && scene->AddRenderDependency(&b));
    EXPECT_FALSE(scene->AddRenderDependency(&a));
    // Dependencies run in the order in which they were added, so removing a and adding it again
    // puts it behind b.
    EXPECT_TRUE(scene->RemoveRenderDependency(&a) && scene->AddRenderDependency(&a));
    EXPECT_FALSE(scene->AddRenderDependency(nullptr));
    EXPECT_TRUE(log.Has("NULL IRenderDependency pointer!"));

    EXPECT_EQ(Frame(), "model.prepare probe.prepare model.lights probe.lights model.opaque probe.opaque batch.opaque "
                       "model.extra model.transparent b.render a.render "
                       "fog.prepare fog.lights fog.opaque fog.transparent");
    scene->EnableRender(false);
    EXPECT_EQ(Frame(), "");
    scene->EnableRender(true);
    scene->SetActiveCamera(nullptr);
    EXPECT_EQ(Frame(), "");
    // Only the first of the three frames reached the renderer; those with rendering disabled or
    // without a camera stop earlier.
    EXPECT_EQ(renderer.steps, 1);
}

TEST_F(ViewTest, SortsTransparentObjects) {
    // "wide" is the farthest object by distance, and the nearest one by depth.
    const std::pair<const char *, Vector3> places[] = {{"near", {0, 0, 11}}, {"wide", {9, 9, 10}}, {"far", {0, 0, 12}}};
    Probe *last = nullptr;
    for (const auto &[name, position] : places) (last = &Add(name, position, {"transparent"}))->isTransparent = true;
    EXPECT_EQ(Frame(), "wide.transparent far.transparent near.transparent");
    camera.SetOrtho(40, 40, 1, 100);
    EXPECT_EQ(Frame(), "far.transparent near.transparent wide.transparent");
    g_worldSettings.orthoCameraSort = TransparentSort(7);
    // The loop left last pointing at far. A negative bias makes it count as nearer, so it moves
    // behind near in the drawing order.
    last->SetSortBias(-30);
    EXPECT_EQ(Frame(), "wide.transparent near.transparent far.transparent");
}

TEST_F(ViewTest, FogCullsHiddenModels) {
    FakeModel &model = Add<FakeModel>("model", {0, 0, 12});
    model.GetSpaceNode()->SetFlag(NodeFlag::kFog);
    // What counts is the nearest point of the model, at 12 minus the radius. With mode 4 and a
    // radius of 1 that is 11, which is hidden if the fog ends at 10 and drawn if it ends at 11.5.
    // The last four rows each switch the culling off in another way.
    const struct {
        bool culling;
        FogParams fog;
        float radius;
        bool isDrawn;
    } cases[] = {
        {true, {.type = 2, .mode = 2, .density = 0.5f}, 1, false},
        {true, {.type = 2, .mode = 2, .density = 0.5f}, 2.5f, true},
        {true, {.type = 2, .mode = 3, .density = 0.25f}, 2.5f, false},
        {true, {.type = 2, .mode = 4, .end = 10}, 1, false},
        {true, {.type = 2, .mode = 4, .end = 11.5f}, 1, true},
        {false, {.type = 2, .mode = 4, .end = 10}, 1, true},
        {true, {.type = 1, .mode = 4, .end = 10}, 1, true},
        {true, {.type = 2, .mode = 2, .density = 0}, 1, true},
        {true, {.type = 2, .mode = 5}, 1, true},
    };
    // Both are farther away than the model but must be drawn in each row: clear lacks the flag,
    // and the probe has it but is no model.
    Add<FakeModel>("clear", {0, 0, 50});
    Add("probe", {0, 0, 50}).GetSpaceNode()->SetFlag(NodeFlag::kFog);
    for (const auto &row : cases) {
        scene->GetEnvironment().fogCulling = row.culling;
        scene->SetFogParams(row.fog);
        model.GetSpaceNode()->SetBounding(CubeAround({}, row.radius / std::sqrt(3.f)), BoundsSpace::Local);
        EXPECT_EQ(Frame(), std::string(row.isDrawn ? "model.opaque " : "") + "clear.opaque probe.opaque")
            << &row - cases;
    }
}

TEST_F(ViewTest, BillboardsFaceTheCamera) {
    // The camera looks down at 45 degrees, and is rolled.
    const float h = std::sqrt(0.5f);
    ISpaceNode &eye = *camera.GetSpaceNode();
    eye.SetWorldOrientation({0, 10, -10}, {0, -1, 1}, {1, 0, 0});
    ISpaceNode &parent = *Add("parent", {50, 0, 0}).GetSpaceNode();
    // The parent is turned so that a result applied as a local rotation, without undoing the
    // parent's, would show up as wrong.
    parent.RotateY(1);
    ISpaceNode &node = *parent.AddChild(new Probe, false);
    // Types 1 and 3 copy the axes of the camera. Types 4 and 5 look along the line from the eye to
    // the node, which is (0, -15, 20) / 25 = (0, -0.6, 0.8). Type 2 turns about the vertical axis
    // only, and types 0 and 6 leave the node as it was set.
    const struct {
        uint32_t type;
        Vector3 forward, up;
    } cases[] = {{0, {1, 0, 0}, {0, 1, 0}},
                 {1, {0, -h, h}, {1, 0, 0}},
                 {2, {0, 0, 1}, {0, 1, 0}},
                 {3, {0, -h, h}, {1, 0, 0}},
                 {4, {0, -0.6f, 0.8f}, {0, 0.8f, 0.6f}},
                 {5, {0, -0.6f, 0.8f}, {1, 0, 0}},
                 {6, {1, 0, 0}, {0, 1, 0}}};
    for (const auto &[type, forward, up] : cases) {
        // Sets the node back before each row, so that a type which does nothing cannot pass with
        // the result of the row before.
        node.SetWorldOrientation({0, -5, 10}, {1, 0, 0}, {0, 1, 0});
        node.SetBillboardType(BillboardType(type));
        Frame();
        EXPECT_THAT(node.GetWorldRotation().GetRow(2), IsNear(forward)) << type;
        EXPECT_THAT(node.GetWorldRotation().GetRow(1), IsNear(up)) << type;
    }
    // Looking straight down leaves no horizontal direction to turn to, so the up vector of the
    // camera is used instead.
    eye.SetWorldOrientation({0, 10, 10}, {0, -1, 0}, {-1, 0, 0});
    node.SetBillboardType(BillboardType::Up);
    Frame();
    EXPECT_THAT(node.GetWorldRotation().GetRow(2), IsNear({-1, 0, 0}));
}

TEST_F(ViewTest, SortsVisibleLightsByImportance) {
    const auto add = [&](LightType type, float z, int32_t usage) {
        ILight *light = scene->CreateLight(type);
        light->SetRange(1);
        light->GetSpaceNode()->SetPosition({0, 0, z});
        light->SetUsage(usage);
        return light;
    };
    const auto listOf = [](const render::ILightUsage &usage) {
        std::vector<render::ILightBase *> list;
        while (render::ILightBase *light = usage.GetLight(uint32_t(list.size()))) list.push_back(light);
        return list;
    };
    const auto are = [](auto *...lights) { return testing::ElementsAre(&lights->GetRenderLight()...); };
    ILight *far = add(LightType::Point, 30, 0x5), *near = add(LightType::Point, 20, 0x21);
    ILight *sun = add(LightType::Directional, -500, 0x1), *off = add(LightType::Point, 5, 0x23);
    // Lies behind the camera with a range of 1, so it is expected in none of the lists. The
    // directional light at z = -500 is listed first in spite of its position.
    add(LightType::Point, -20, 0x5);
    off->SetEnable(false);
    off->SetDeferedLitEnable(false);
    Probe &probe = Add("probe", {0, 0, 10});
    Frame();
    render::ISceneContext &context = *scene->GetSceneContext();
    EXPECT_THAT(listOf(*probe.lights), are(sun, near, far));
    EXPECT_THAT(listOf(context.GetLightUsage(0)), are(sun, near, far));
    EXPECT_THAT(listOf(context.GetLightUsage(1)), are(off));
    EXPECT_THAT(listOf(context.GetLightUsage(2)), are(off));
    EXPECT_THAT(listOf(context.GetLightUsage(3)), are(near));

    // The light is deleted before the frame is drawn.
    SafeReleaseWithChildren(*near);
    // The lists were built by the last frame, so the deleted light must be taken out of them at
    // once, or they would hand out a dangling pointer.
    EXPECT_THAT(listOf(*probe.lights), are(sun, far));
    EXPECT_THAT(listOf(context.GetLightUsage(0)), are(sun, far));
    EXPECT_EQ(context.GetLightUsage(3).GetLightCount(), 0);
    SafeReleaseWithChildren(camera);
    EXPECT_EQ(context.GetCamera(), nullptr);
}

TEST_F(ViewTest, ASteadyFrameAllocatesNothing) {
    const std::unique_ptr<render::IRenderContext> draw = renderer.CreateRenderContext();
    for (int i = 0; i < 3000; ++i) {
        FakeModel &model = Place(*scene, new FakeModel, {0, 0, float(10 + i % 100)});
        model.needsUpdate = i % 2;
        model.isTransparent = i % 3 == 0;
        model.isInstanced = i % 5 == 0;
        model.batch.key = i % 7;
        model.draws = {draw.get()};
        model.GetSpaceNode()->SetBillboardType(BillboardType(i % 6));
        if (i % 11 == 0) model.GetSpaceNode()->MoveTo({0, 0, 900}, {.speed = 0.01f});
        scene->GetLODGroup().AddModel(&model);
    }
    for (int i = 0; i < 30; ++i) scene->CreateLight(LightType::Point);
    // Copying a string of this length needs the heap, so a copy made in each frame would be
    // counted.
    scene->GetEnvironment().postProcessConfig = "a path that is too long to lie within its string";
    world.SetActiveScene(scene);
    size_t before = 0;
    for (int frame = 0; frame < 70; ++frame) {
        // The first two frames may allocate while buffers grow to their size. The 68 frames after
        // them must manage with what is there.
        if (frame == 2) before = heapCalls;
        world.Update(10);
        world.Render(10);
    }
    EXPECT_EQ(heapCalls - before, 0u);
    // Guards against a test that passes because hardly anything was drawn.
    EXPECT_GT(scene->GetSceneContext()->GetItemCount(), 2400);
}

TEST_F(ViewTest, InvalidPositionsDoNotAffectOtherObjects) {
    constexpr float kNan = std::numeric_limits<float>::quiet_NaN(), kInfinity = std::numeric_limits<float>::infinity();
    for (int i = 0; i < 20; ++i)
        for (const float bad : {kNan, kInfinity, -kInfinity, 0.f, 3e38f}) {
            Probe &probe = Add("bad", {0, 0, 10}, {});
            probe.isTransparent = true;
            // NaN compares as false with every number, which breaks the ordering that a sort
            // relies on, so such a bias must not reach the comparison unchanged.
            probe.SetSortBias(bad);
            // Every fifth round spoils the node of a light instead of the probe's, so that sorting
            // and culling of lights meet the same values.
            ISpaceNode &node = i % 5 ? *probe.GetSpaceNode() : *scene->CreateLight(LightType::Point)->GetSpaceNode();
            node.SetBillboardType(BillboardType(i % 6));
            if (i % 4 == 0) node.SetPosition({bad, 0, bad});
            if (i % 4 == 1) node.SetScale({bad, bad, bad});
            if (i % 4 == 2) node.RotateAxis({1, 1, 0}, bad);
        }
    Add("good", {0, 0, 10});
    EXPECT_EQ(Frame(), "good.opaque");
    camera.GetSpaceNode()->SetPosition({kNan, kInfinity, 0});
    scene->HideModes({kNan, 0, 0}, {.speed = kNan});
    // These frames may draw anything. They only have to leave nothing behind that spoils the frame
    // after the camera is back, and Frame() also clears the journal for that check.
    Frame(), Frame();
    camera.GetSpaceNode()->SetPosition({});
    EXPECT_EQ(Frame(), "good.opaque");
}

} // namespace
} // namespace kivo::world
