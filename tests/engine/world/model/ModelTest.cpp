#include "engine/render/material/IMaterialGroup.h"
#include "engine/utils/Utils.h"
#include "engine/utils/profiling/PerfSystem.h"
#include "engine/world/mesh/MeshBuffers.h"
#include "engine/world/model/MeshSegment.h"
#include "engine/world/model/ModelFactory.h"
#include "engine/world/objects/IObjectMgr.h"
#include "engine/world/scene/IObjectGroup.h"
#include "tests/support/FakeGame.h"
#include "tests/support/world/ModelStage.h"

namespace kivo::world {
namespace {

using math3d::Vector3;
using testing::HasSubstr;
using tests::ModelFile;
using tests::Shape;

class ModelTest : public tests::ModelStage {
protected:
    // Saves a model whose sub-mesh has this name.
    std::string Piece(const std::string &name, uint32_t color = kRed, int sockets = 0, int squares = 1) {
        Shape shape;
        for (int i = 0; i < squares; ++i) shape.Add(Shape::Square());
        ModelFile file = ModelFile::Of(shape, Paint(color), name);
        file.sections = {{"Sockets", {}, {}, std::vector<BinaryXmlNode>(size_t(sockets), {"Socket"})}};
        return Save(name, file);
    }
};

TEST_F(ModelTest, ProfilesModelsAndMeshes) {
    utils::IPerfSystem &profile = utils::PerfSystem::Instance();
    const auto counts = [&] {
        utils::IPerfSystem *const before = std::exchange(common::g_interfaces.perfSystem, &profile);
        world.Update(0);
        common::g_interfaces.perfSystem = before;
        return std::pair(profile.GetCounter("Objects_Model_Count")->GetValue().first,
                         profile.GetCounter("Resource_MeshData_Count")->GetValue().first);
    };
    const std::string path = Piece("twin");
    Add(path);
    Model &second = Add(path);
    EXPECT_EQ(counts(), std::pair(2.0, 1.0));
    second.GetSpaceNode()->Release();
    EXPECT_EQ(counts(), std::pair(1.0, 1.0));
}

TEST_F(ModelTest, RefusesIncompatibleMeshes) {
    Model &model = Add(Piece("body"));
    ModelFile other = ModelFile::Of(Shape::Square(), {}, "other");
    const std::string sameName = Save("Body", other);
    other.mesh.subMeshes[0].hasColors = true;
    other.mesh.subMeshes[0].uvChannels = 2;
    const std::pair<std::string, const char *> cases[] = {
        {"body.gim", "body.gim gim has same submesh name body with the body.gim gim"},
        {sameName, "Load mesh file Body.gim again in same model!"},
        {Save("other", other), "the base mesh has no vertex color while the added mesh has vertex color\r\n"
                               "the base mesh and the added mesh have different count of vertex uv channel"},
        {"body.txt", "Failed to add mesh file body.txt!"},
    };
    for (const auto &[path, reason] : cases) {
        EXPECT_FALSE(model.AddMeshFile(path.c_str()));
        EXPECT_THAT(TakeWarnings(), HasSubstr(reason));
    }
    EXPECT_FALSE(model.RemoveMesh("body.gim"));
    EXPECT_THAT(TakeWarnings(), HasSubstr("and there's only 1)"));
    EXPECT_EQ(model.GetSubmeshCount(), 1u);
    EXPECT_EQ(model.GetMeshByName("BODY.gim"), -1);
}

TEST_F(ModelTest, WarnsAboutNormalMapsWithoutTangents) {
    ModelFile file = ModelFile::Of(Shape::Square(), {.macros = {{"NORMAL_MAP_ENABLE", "TRUE"}}});
    Add(file);
    EXPECT_EQ(TakeWarnings(), "");
    file.mesh.tangents = false;
    Add(file);
    EXPECT_THAT(TakeWarnings(), HasSubstr("model1.gim need to save in shapebench.exe to enable tangent!"));
}

TEST_F(ModelTest, RemovingAMeshRemovesItsAttachedObjects) {
    Model &model = Add(Piece("body", kRed, 1));
    model.AddMeshFile(Piece("coat", kRed, 2, 2).c_str());
    model.AddMeshFile(Piece("glove", kRed, 1, 3).c_str());
    SpaceNode &node = *SpaceNode::Of(model.GetSpaceNode());
    for (uint16_t socket = 0; socket < model.GetSocketCount(); ++socket) {
        SpaceNode *child = NewSpaceNode(std::to_string(socket).c_str());
        node.AddChild(child, false);
        child->SetAttachment(nullptr, socket, 0, IAttachmentHost::Mode::Socket);
    }
    ASSERT_TRUE(model.RemoveMesh("coat.gim"));
    EXPECT_EQ(node.GetChildCount(), 2);
    EXPECT_EQ(node.FindChildByBinding(1, 0), node.FindChild("3"));
    EXPECT_STREQ(model.GetSubmeshName(1), "glove");
    EXPECT_EQ(model.GetVertexCount(), 12u); // the glove is still the mesh that was added last
    ASSERT_TRUE(model.RemoveMesh("glove.gim"));
    EXPECT_EQ(model.GetIndexCount(), 6u);
}

TEST_F(ModelTest, ModelsOfOneFileShareTheirData) {
    Model &first = Add(Piece("crate")), &second = Add("crate.gim");
    Show();
    EXPECT_EQ(first.GetSegment(0)->GetPositions().data(), second.GetSegment(0)->GetPositions().data());
    EXPECT_EQ(first.GetSubMaterial(0), second.GetSubMaterial(0));
    EXPECT_EQ(scene->GetObjectMgr(TypeId::kModel)->FindObject(second.GetName().c_str()), &second);
    EXPECT_FALSE(first.NeedsUpdate());

    const std::weak_ptr<SharedMeshBuffer> buffer = first.GetSegment(0)->GetMeshData().GetSharedBuffer();
    const render::MaterialGroupPtr group = Hold(&first.GetMaterialGroup());
    struct : tests::FakeGame {
        void RemoveEvents(const void *) override { ADD_FAILURE() << "only characters have any"; }
    } game;
    game::SetCurrent(&game);
    SafeReleaseWithChildren(first);
    game::SetCurrent(nullptr);
    EXPECT_FALSE(buffer.expired());
    SafeReleaseWithChildren(second);
    EXPECT_TRUE(buffer.expired());
    world.ClearGarbage();
    EXPECT_EQ(MeshData::GetLiveCount(), 0);
    group->EnableCopy(); // its model no longer exists
}

TEST_F(ModelTest, AnEmptyModelAcceptsAMesh) {
    Model &model = Add("", Cell(0));
    float distance = 1;
    EXPECT_FALSE(model.HitByRay({{}, Cell(0) * 2}, distance, true, nullptr));
    EXPECT_EQ(model.GetVertexCount(), 0u);
    EXPECT_FALSE(model.CopyModel(true));
    EXPECT_EQ(Row(), "........");
    model.AddMeshFile(Piece("late").c_str());
    EXPECT_EQ(Row(), "r.......");
    SafeReleaseWithChildren(model);
    EXPECT_EQ(ModelFactory::Instance().GetLiveCount(), 0);
}

TEST_F(ModelTest, ReturnsBoundsInAllSpaces) {
    Model &model =
        Add(ModelFile::Of(Shape::Box({1, 2, 3})).Add(Shape::Square().Moved({9, 0, 0}), {}, "far"), {0, 0, 5});
    SpaceNode *parent = NewSpaceNode();
    scene->AddNode(parent);
    parent->SetScale({2, 2, 2});
    model.GetSpaceNode()->RemoveFromParent();
    parent->AddChild(model.GetSpaceNode(), false);
    EXPECT_EQ(model.GetBoundingBox(BoundsSpace::Local).max, (Vector3{10, 2, 3}));
    EXPECT_EQ(model.GetBoundingBox(BoundsSpace::Parent).max, (Vector3{10, 2, 8}));
    EXPECT_EQ(model.GetSubmeshBoundingRadius(1, BoundsSpace::World).GetCenter(), (Vector3{18, 0, 10}));

    model.SetSubmeshVisible(1, false);
    EXPECT_EQ(model.GetVertexBounding().max, (Vector3{1, 2, 3}));
    Vector3 min, max;
    EXPECT_TRUE(model.GetVertexBoundingBox(min, max, nullptr));
    EXPECT_EQ(min, (Vector3{-2, -4, 4}));
    model.SetSubmeshVisible(0, false);
    EXPECT_FALSE(model.GetVertexBoundingBox(min, max, nullptr));
}

TEST_F(ModelTest, SetsSortLayersAndStencilValues) {
    tests::MaterialFile leaves = Paint(kGreen);
    leaves.mode = 3;
    Model &model = Add(ModelFile::Of(Shape::Square(), Paint(kRed))
                           .Add(Shape::Square(), leaves, "b")
                           .Add(Shape::Square(), Paint(0x80FFFFFF), "c"));
    const auto layers = [&] {
        model.PrepareRender();
        std::vector<int> all;
        for (const MeshBatch &batch : model.GetMeshRenderer().GetBatches()) all.push_back(batch.item->GetSortLayer());
        return all;
    };
    EXPECT_THAT(layers(), testing::ElementsAre(48, 64, 96));
    model.SetRenderLevel(-2);
    EXPECT_THAT(layers(), testing::ElementsAre(46, 62, 94));
    model.SetPostProcessEnable(false);
    EXPECT_THAT(layers(), testing::Each(206));
    model.SetPostProcessEnable(true);
    EXPECT_THAT(layers(), testing::ElementsAre(46, 62, 94));

    const auto mark = [&] {
        return layers(), model.GetMeshRenderer().GetBatches()[0].item->GetGeometry().GetUserFlag();
    };
    EXPECT_EQ(mark(), 0xC0);
    model.SetDecalReceivable(true);
    EXPECT_EQ(mark(), 0x40);
    model.GetSpaceNode()->SetFlag(NodeFlag::kReceivesShadow); // scene files do the same
    EXPECT_EQ(mark(), 0x80);
}

TEST_F(ModelTest, ShowsItsLowDetailModelAndThenDisappears) {
    Model &model = Add(Piece("fine", kRed), Cell(0)); // at a distance of 8.6
    model.SetLodConfig({}, 10);
    EXPECT_EQ(model.GetLodConfig(), (LodDistances{10, 5}));
    EXPECT_EQ(Row(), "r......."); // it has no low-detail model yet

    model.SetLodModel(Piece("coarse", kGreen).c_str());
    EXPECT_STREQ(model.GetLodModel(), "coarse.gim");
    const std::tuple<float, float, char> cases[] = {
        {5, 10, 'g'}, {9, 10, 'r'}, {2, 8, '.'}, {-1, -1, 'r'}, {0, 0, '.'}};
    for (const auto &[farAway, maxVisible, letter] : cases) {
        model.SetLodConfig(farAway, maxVisible);
        EXPECT_EQ(Row()[0], letter) << farAway << ' ' << maxVisible;
    }
    SafeReleaseWithChildren(model);
    world.ClearGarbage();
    scene->Update(0);
}

TEST_F(ModelTest, UpdatesItsLevelOfDetailImmediately) {
    Model &model = Add(Piece("fine", kRed), Cell(0));
    model.SetLodModel(Piece("coarse", kGreen).c_str());
    ISpaceNode &eye = *scene->GetActiveCamera()->GetSpaceNode(), &node = *model.GetSpaceNode();
    const auto move = [](ISpaceNode &moved, float z) { moved.SetPosition(moved.GetPosition() + Vector3{0, 0, z}); };
    const auto isGone = [&] { return (model.GetHiddenBy() & HiddenBy::kLod) != 0; };

    model.SetLodConfig(20, 90);
    for (ISpaceNode *moved : {&eye, &node}) {
        EXPECT_EQ(Row()[0], 'r');
        move(*moved, 300);
        Show();
        EXPECT_TRUE(isGone());
        move(*moved, -300);
    }
    EXPECT_EQ(Row()[0], 'r');
    move(eye, 300); // after the update, like the camera of a second view
    world.Render(0);
    EXPECT_TRUE(isGone());
    move(eye, -300);
    model.SetLodConfig(1, 90);
    EXPECT_EQ(Row()[0], 'g');

    std::vector<LodLevel> received;
    model.SetLodCallback([&](LodLevel level) { received.push_back(level); });
    scene->Update(0);
    move(eye, 300);
    world.Render(0);
    scene->Update(0);
    EXPECT_THAT(received, testing::ElementsAre(LodLevel::Coarse, LodLevel::Hidden));
}

TEST_F(ModelTest, ALodGroupSetsDistancesAndACallbackReplacesThem) {
    scene->GetLODGroup().AddLevel("props", {8, 3});
    IModel &model = *world.CreateModel(Piece("prop").c_str());
    model.SetLodGroup("props");
    scene->AddObject(&model)->SetPosition(Cell(0));
    model.SetLodGroup("unknown");
    EXPECT_STREQ(model.GetLodGroup(), "props");
    scene->Update(0);
    EXPECT_FALSE(model.IsVisible());

    std::vector<LodLevel> received;
    model.SetLodCallback([&](LodLevel level) {
        EXPECT_TRUE(model.IsVisible());
        SafeReleaseWithChildren(model);
        received.push_back(level);
    });
    for (int i = 0; i < 61; ++i) scene->Update(0);
    EXPECT_THAT(received, testing::ElementsAre(LodLevel::Hidden));
}

TEST_F(ModelTest, CallsNoLodCallbackAfterTheSceneEnds) {
    int received = 0;
    for (int i = 0; i < 2; ++i) {
        Model &model = Add(Piece("prop"));
        model.SetLodConfig(3, 8);
        model.SetLodCallback([&](LodLevel) {
            if (++received == 1) std::exchange(scene, nullptr)->Release();
        });
    }
    for (int i = 0; i < 60 && scene; ++i) scene->Update(0);
    EXPECT_EQ(received, 1);
}

TEST_F(ModelTest, FadesOnlyObjectsInTheWay) {
    struct Clock : utils::Utils {
        double GetTimeMs() const override { return now; }
        double now = 0;
    } clock;
    common::g_interfaces.utils = &clock;
    Model &wall = Add(Piece("wall", kWhite));
    Add("wall.gim", Cell(0));
    scene->GetObjectGroup("autohide", true)->AddObject(&wall);
    const auto middleAfter = [&](const Vector3 &target) {
        scene->HideModes(target, {.minAlpha = 64});
        Show();
        clock.now += 1000;
        return Show().At(64, 32);
    };
    EXPECT_EQ(middleAfter({0, 0, 20}), tests::Rgb(0x404040, 2));
    EXPECT_EQ(Row(), "w.......");
    EXPECT_EQ(middleAfter({0, 0, 1}), tests::Rgb(kWhite));
    EXPECT_TRUE(wall.IsOpaque());
    common::g_interfaces.utils = nullptr;
}

TEST_F(ModelTest, ReturnsTheMainLightOfSphericalHarmonics) {
    Model &model = Add(Piece("lit"));
    EXPECT_FALSE(model.GetSHMainLight());
    model.SetSHLighting({0, 0, 2, 1, 0, 0, 0, 3});
    const SHMainLight light = *model.GetSHMainLight();
    EXPECT_EQ(light.direction, (Vector3{0, 0, 1}));
    EXPECT_TRUE(light.color.IsEqual(Vector3{1 - 0.834095f, 3 - 0.834095f, 0} * 0.88622f, 1e-5f));
    model.AddMeshFile(Piece("more").c_str());
    EXPECT_FALSE(model.IsSHLightingSet());
}

} // namespace
} // namespace kivo::world
