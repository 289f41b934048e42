#include "engine/collision/ColSystem.h"
#include "engine/collision/IColObject.h"
#include "engine/collision/ISceneCol.h"
#include "engine/common/FrameTimeControl.h"
#include "engine/math3d/Line.h"
#include "engine/world/scene/IObjectGroup.h"
#include "engine/world/trigger/TriggerRecord.h"
#include "tests/support/FakeGame.h"
#include "tests/support/world/SceneStage.h"

namespace kivo::tests {
namespace {

using namespace world;
using math3d::Vector3;
using Kind = TriggerEventKind;

// Loads a yard with all kinds of objects in every possible way. Each row of objects runs along x.
class SceneLoadModes : public SceneStage, public testing::WithParamInterface<std::tuple<bool, bool, bool, int>> {
protected:
    static constexpr float kTorches = 0, kCrates = 10, kPosts = 20, kDoors = 30, kCards = 40, kWalls = 50, kCart = 60,
                           kRoof = 70;
    static constexpr uint32_t kSolid = 0x10;

    SceneLoadModes() {
        common::g_interfaces.collision = &system;
        game::SetCurrent(&game);
        system.SetDefaultMargin(0.04f);
        FrameTimeControl::Instance().SetFixedFrameTime(100);
        scene->GetColScene(true);

        ModelFile box = ModelFile::Of(Shape::Box({1, 1, 1}), Paint(kRed));
        box.mesh.parts = {{.shape = Shape::Box({1, 1, 1})}};
        Save("box", box);
        Save("flame", box);
        box.sections = {{"Sockets",
                         {{"Version", 4}},
                         {},
                         {{"Socket",
                           {{"Name", "top"}, {"MustShow", true}},
                           {},
                           {{"BoundObject", {}, {}, {{"Object", {{"Name", "flame.gim"}}}}}}}}}};
        Save("torch", box);
    }
    ~SceneLoadModes() override {
        if (scene) std::exchange(scene, nullptr)->Release();
        system.Prerelease();
        system.Release();
        FrameTimeControl::Instance().SetFixedFrameTime(0);
        game::SetCurrent(nullptr);
        common::g_interfaces.collision = nullptr;
    }

    static Vector3 InRow(float row, int number) { return {float(4 * number), 0, row}; }
    static SceneFile Yard() {
        SceneFile file = WithEnvironment();
        const auto addRow = [&](float row, const char *model, auto describe) {
            for (int i = 0; i < 3; ++i) file.AddModel(model, InRow(row, i), describe(i));
        };
        const auto flagged = [](uint32_t flags) {
            return [=](int) { return XmlAttributes{{"Flag", SceneFile::kModel | flags}}; };
        };
        addRow(kTorches, "torch.gim", flagged(0));
        addRow(kCrates, "box.gim", flagged(kSolid | SceneFile::kPickable));
        addRow(kPosts, "box.gim", flagged(kSolid));
        addRow(kDoors, "box.gim", [](int i) { return XmlAttributes{{"Name", "door" + std::to_string(i)}}; });
        addRow(kCards, "box.gim", [](int) { return XmlAttributes{{"BillboardType", 4}}; });
        addRow(kWalls, "box.gim", [](int i) { return XmlAttributes{{"LightChannel", uint32_t(i + 1)}}; });
        file.AddModel("box.gim", InRow(kCart, 0), {{"Name", "cart"}});
        addRow(kRoof, "box.gim", flagged(0));
        file.AddGroup("roof", {19, 20});

        // The triggers are high above everything else.
        const auto event = [](Kind kind, XmlAttributes more) { return more["type"] = int32_t(kind), more; };
        file.AddTrigger({0, 99, 0}, 4, {event(Kind::Visibility, {{"target", "door1"}})});
        file.AddTrigger({10, 99, 0}, 4, {event(Kind::Ambient, {{"value0", kRed}})});
        file.AddTrigger({13, 99, 0}, 4, {event(Kind::Ambient, {{"value0", kGreen}})});
        file.AddTrigger({30, 99, 0}, 4, {event(Kind::Visibility, {{"target", "roof"}})});
        file.AddTrigger({40, 99, 0}, 4,
                        {event(Kind::Route, {{"target", "cart"},
                                             {"value0", std::bit_cast<uint32_t>(2.f)},
                                             {"start", SceneFile::Xyz(InRow(kCart, 0))},
                                             {"end", SceneFile::Xyz(InRow(kCart, 2))}})});
        file.SetBounds({0, 0, 40}, {50, 50, 50});
        return file;
    }

    void Settle() {
        while (files.GetLoadingProgress() < 1) {
            common::g_interfaces.asyncLoader->WaitIdle(-1);
            scene->Update(0);
        }
    }
    int32_t LoadAt(const Transform &transform, bool isStreamed) {
        math3d::Matrix matrix;
        transform.ToMatrix(matrix);
        int32_t id = -1;
        if (isStreamed)
            files.AddSceneFile("yard.scn", &id, &matrix);
        else
            files.LoadFile("yard.scn", &id, &matrix);
        files.SetViewRange(0, 1e6f, 0);
        files.SetViewerPosition(0, {});
        Settle();
        return id;
    }

    // Returns the model at this position, which can be a single model or an instance.
    Model *At(const Vector3 &position, const char *file = "box.gim") const {
        Model *found = nullptr;
        ObjectQuery query([&](ISpaceObject &object, int) {
            Model &model = *Model::Of(&object);
            const auto isThere = [&](const Vector3 &point) { return (point - position).Length() < 0.1f; };
            bool is = model.GetInstanceCount() == 0 && isThere(model.GetSpaceNode()->GetWorldPosition());
            for (int i = 0; i < model.GetInstanceCount(); ++i) is |= isThere(model.GetInstanceMatrix(i).GetRow(3));
            if (is && model.GetResName().View() == file) found = &model;
        });
        scene->GetObjectMgr(TypeId::kModel)->QueryObjects(query);
        return found;
    }
    // Returns a ray from above to this position.
    static math3d::Line3 RayOnto(const Vector3 &position) { return {position + Vector3{0, 9, 0}, {0, -9, 0}}; }
    bool IsSolid(const Vector3 &position) {
        return scene->GetColScene(false)->HitByRay(RayOnto(position).start, position, {})->IsHit();
    }
    bool IsPicked(const Vector3 &position) {
        const IModel *model = scene->PickModel(RayOnto(position), {}).model;
        return model && (model->GetSpaceNode()->GetWorldPosition() - position).Length() < 0.1f;
    }
    bool IsHit(const Vector3 &position) {
        struct : IScene::IRayQuery {
            void OnHit(const RayHit &) override { ++count; }
            int count = 0;
        } hits;
        scene->HitModelsByRay(RayOnto(position), hits, {.pickableOnly = false});
        return hits.count == 1;
    }
    bool FacesAway(const Vector3 &position) {
        const Vector3 away = position - camera->GetSpaceNode()->GetWorldPosition();
        return At(position)->GetSpaceNode()->GetWorldRotation().GetRow(2).Dot(away.Normalized()) > 0.999f;
    }
    char GetAir() const {
        const uint32_t color = scene->GetEnvironment().backgroundColor.value;
        return color == kRed ? 'r' : color == kGreen ? 'g' : '.';
    }

    // Describes all objects that are found in a yard with this placement.
    std::string Visit(const Transform &yard) {
        std::string report;
        const auto add = [&](const char *what, float row, auto test) {
            report += what;
            for (int i = 0; i < 3; ++i) report += char('0' + test(yard.TransformPoint(InRow(row, i))));
        };
        const auto enter = [&](float x, double time) {
            scene->UpdateTriggerPosition(yard.TransformPoint({x, 99, 0}));
            Wait(time);
        };
        const auto isShown = [&](const Vector3 &position) { return At(position)->GetOpacity() == 1; };

        add("burning ", kTorches, [&](const Vector3 &position) { return At(position, "flame.gim") != nullptr; });
        add(" solid ", kCrates, [&](const Vector3 &position) { return IsSolid(position); });
        add("", kPosts, [&](const Vector3 &position) { return IsSolid(position); });
        add("", kDoors, [&](const Vector3 &position) { return IsSolid(position); });
        add(" picked ", kCrates, [&](const Vector3 &position) { return IsPicked(position); });
        add("", kPosts, [&](const Vector3 &position) { return IsPicked(position); });
        add(" hit ", kPosts, [&](const Vector3 &position) { return IsHit(position); });
        add(" channels ", kWalls, [&](const Vector3 &position) { return At(position)->GetLightChannel(); });
        camera->GetSpaceNode()->SetWorldOrientation(yard.TransformPoint({4, 0, 30}), Rotated({0, 0, 1}, yard.rotation),
                                                    {0, 1, 0});
        Show();
        add(" turned ", kCards, [&](const Vector3 &position) { return FacesAway(position); });

        enter(0, 300);
        add(" doors ", kDoors, isShown);
        enter(30, 300);
        add(" roof ", kRoof, isShown);
        enter(40, 2000);
        const Vector3 cart = yard.TransformPoint({4, 0, kCart});
        report += At(cart) ? " the cart goes" : " no cart";
        report += " air ";
        for (const float x : {9.f, 11.5f, 14.f, 20.f}) enter(x, 3000), report += GetAir();
        return report;
    }

    FakeGame game;
    collision::ColSystem &system = collision::GetColSystem();
};
std::string NameMode(const testing::TestParamInfo<SceneLoadModes::ParamType> &info) {
    const auto [merged, placed, streamed, copies] = info.param;
    return std::string(merged ? "Merged" : "Each") + (placed ? "Placed" : "AtTheOrigin") +
           (streamed ? "Streamed" : "AtOnce") + (copies == 1 ? "Once" : "Twice");
}
INSTANTIATE_TEST_SUITE_P(, SceneLoadModes,
                         testing::Combine(testing::Bool(), testing::Bool(), testing::Bool(), testing::Values(1, 2)),
                         NameMode);

TEST_P(SceneLoadModes, ASceneFileGivesTheSameResult) {
    const auto [merged, placed, streamed, copies] = GetParam();
    g_worldSettings.modelClone = merged;
    Write("yard.scn", Yard().Bytes());
    std::vector<Transform> yards;
    for (int copy = 0; copy < copies; ++copy) {
        Transform &yard = yards.emplace_back();
        yard.position = {1000.f * float(copy), 0, 0};
        if (!placed) continue;
        yard.position = yard.position + Vector3{100, 7, -50};
        yard.scale = {2, 2, 2};
        yard.SetOrient({1, 0, 0}, {0, 1, 0});
    }
    std::vector<int32_t> ids;
    for (const Transform &yard : yards) ids.push_back(LoadAt(yard, streamed));
    EXPECT_EQ(CountModels() < copies * 25, merged);
    for (const Transform &yard : yards)
        EXPECT_EQ(Visit(yard), "burning 111 solid 111111000 picked 111000 hit 111 channels 123 turned 111 doors 101 "
                               "roof 001 the cart goes air rgg.");
    for (const int32_t id : ids) files.Unload(id);
    EXPECT_EQ(CountModels(), 0);
}

TEST_F(SceneStage, LoadingHundredsOfFilesLeaksNothing) {
    int nodes = 0;
    for (int i = 0; i < 200; ++i) {
        SceneFile file = WithEnvironment();
        const std::string name = "town" + std::to_string(i);
        file.AddModel("red.gim", Cell(0));
        file.AddModel("red.gim", Cell(1));
        file.AddGroup(name, {0, 1});
        file.AddTrigger({}, 1, {{{"type", int32_t(Kind::Ambient)}, {"value0", kGreen}}});
        file.AddLight("Scene/Global", {{"Name", "sun"}}, {1, 1, 1, 1});
        file.AddLight("Scene", {{"Name", "lamp"}}, {1, 1, 1, 1});
        const int32_t id = Load(file);
        scene->UpdateTriggerPosition({});
        ASSERT_NE(scene->GetObjectGroup(name.c_str(), false), nullptr) << i;
        EXPECT_EQ(scene->GetObjectGroup(name.c_str(), false)->GetCount(), 1);
        EXPECT_EQ(scene->GetObjectMgr(TypeId::kLight)->GetObjectCount(), 2);
        files.Unload(id);
        world.ClearGarbage();
        if (i == 0) nodes = SpaceNode::GetLiveCount();
    }
    EXPECT_EQ(SpaceNode::GetLiveCount(), nodes);
    EXPECT_EQ(CountModels() + scene->GetTriggerCount(), 0);
    EXPECT_EQ(scene->GetEnvironment().backgroundColor.value, 0xFF000000);
}

} // namespace
} // namespace kivo::tests
