/*
 * Checks how a scene updates, reports, hides and releases its objects, and which environment it
 * hands to the renderer. Probes and listeners write their events to a shared journal, so both the
 * order and the absence of calls are compared as one string. Updates need an active camera, which
 * is why the tests that expect them call AddCamera() before Update().
 */
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/world/objects/SimpleMgr.h"
#include "engine/world/scene/SceneNode.h"
#include "tests/support/world/FakeModel.h"
#include "tests/support/world/WorldFixture.h"

namespace kivo::world {
namespace {

using namespace tests;

class SceneTest : public WorldTest {
protected:
    Probe *NewUpdated(const char *name) {
        auto *probe = new Probe(name);
        probe->needsUpdate = true;
        probe->Record(journal, {"update", "end"});
        return probe;
    }
};

TEST_F(SceneTest, UpdatesParentsFirstAndOnlyWithACamera) {
    scene->AddObject(NewUpdated("first"))->AddChild(NewUpdated("child"), false);
    ISpaceNode *gone = scene->AddObject(NewUpdated("gone"));
    Probe *late = NewUpdated("late");
    late->needsUpdate = false;
    scene->AddObject(late);
    scene->AddObject(NewUpdated("last"));
    scene->Update(1);
    EXPECT_TRUE(log.Has("No active camera specified!"));
    EXPECT_EQ(journal.Take(), "");

    AddCamera();
    gone->Release();
    // Listing a probe twice must still update it once. It runs between first and last, where gone
    // was, and child comes after all of them because it lies one level deeper.
    scene->ListForUpdate(*late);
    scene->ListForUpdate(*late);
    scene->Update(1);
    EXPECT_EQ(journal.Take(), "gone.end first.update late.update last.update child.update");
}

TEST(DepthLists, CompactsMostlyEmptyLists) {
    // The list closes its gaps when it has more than 50 slots and fewer than half are in use. 25
    // of 51 is below half, 26 of 52 is exactly half, and 50 slots are too few even with 1 in use.
    for (const auto &[slots, live, closes] : {std::tuple{51, 25, true}, {52, 26, false}, {50, 1, false}}) {
        DepthLists<int32_t> lists;
        std::vector<int32_t> items(slots, -1);
        // Each number is both the listed item and the place where the list writes that item's
        // slot, so closing the gaps must also update the number: the last one goes from 50 to 24.
        for (int32_t &item : items) lists.Add(item, 2, item);
        for (int i = 0; i < slots - live; ++i) lists.Remove(2, items[i]);
        int visited = 0;
        lists.ForEach([&](int32_t &) { ++visited; });
        EXPECT_EQ(visited, live);
        EXPECT_EQ(items.back(), closes ? live - 1 : slots - 1);
        // After closing, the item goes to the end, at slot 25. Otherwise it takes the free slot 0
        // again.
        lists.Add(items[0], 2, items[0]);
        EXPECT_EQ(items[0], closes ? live : 0);
    }
}

TEST_F(SceneTest, ItsListenerReceivesAddedAndRemovedObjects) {
    struct Listener : IScene::IListener {
        explicit Listener(Journal &journal) : journal(journal) {}
        void OnObjectAdded(ISpaceObject &object) override { journal.Write(object.GetName().View(), "added"); }
        void OnObjectRemoved(ISpaceObject &object) override { journal.Write(object.GetName().View(), "removed"); }
        void OnNodeAdded(ISpaceNode &node) override { journal.Write(node.GetName().View(), "added"); }
        void OnNodeRemoved(ISpaceNode &node) override { journal.Write(node.GetName().View(), "removed"); }
        Journal &journal;
    } listener(journal), second(journal);
    scene->SetListener(&listener);
    scene->SetListener(&second);
    EXPECT_TRUE(log.Has("You can have one listener in a scene only!"));
    EXPECT_EQ(scene->GetListener(), &listener);

    auto *layer = new SceneNode("layer");
    layer->AddChild(new FakeModel("model"), false);
    layer->AddChild(new Probe("probe"), false);
    scene->GetRootNode()->AddChild(layer, false);
    layer->Release();
    EXPECT_EQ(journal.Take(), "model.added probe.added layer.added layer.removed probe.removed");

    // This manager only accepts lights.
    IObjectMgr *models = scene->GetObjectMgr(TypeId::kModel);
    scene->UnregisterObjectMgr(models);
    models->Release();
    scene->RegisterObjectMgr(new SimpleMgr("Model", TypeId::kLight));
    FakeModel &refused = *new FakeModel("refused");
    refused.needsUpdate = true;
    refused.Record(journal, {"update"});
    scene->AddObject(&refused);
    // The listener is a local object and the scene outlives it, so the scene must let go of it
    // before the test returns.
    scene->SetListener(nullptr);
    AddCamera();
    scene->Update(1);
    EXPECT_EQ(journal.Take(), "");
}

TEST_F(SceneTest, NewDetailObjectsAreHiddenIfDisabled) {
    world.ShowSceneDetail(false);
    for (uint32_t flag : {0x400, 0x200}) {
        auto *probe = new Probe;
        SpaceNode *node = NewSpaceNode();
        node->SetFlag(flag);
        node->AttachObject(probe);
        scene->AddNode(node);
        ISpaceObject *found[1];
        EXPECT_EQ(probe->IsVisible(), flag != 0x400);
        // The hidden probe of the first round is still in the scene, so the 1 expected in the
        // second round comes from the new probe alone.
        EXPECT_EQ(scene->QueryBoxObjects({}, {}, found), flag != 0x400);
    }
}

TEST_F(SceneTest, AReleaseDuringItsUpdateIsDelayed) {
    AddCamera();
    world.SetActiveScene(scene);
    Probe *killer = NewUpdated("killer");
    // Replaces the recording, so killer leaves no entries of its own. The scene must finish the
    // update for the other probes before it goes, which is why both updates come before the first
    // end.
    killer->onEvent = [&](std::string_view event) {
        if (event == "update") std::exchange(scene, nullptr)->Release();
    };
    scene->AddObject(killer);
    scene->AddObject(NewUpdated("added"));
    scene->GetRootNode()->FindChild("Preload")->AddChild(NewUpdated("preloaded"), false);
    world.Update(1);
    EXPECT_EQ(journal.Take(), "added.update preloaded.update added.end preloaded.end");
    EXPECT_EQ(world.GetActiveScene(), nullptr);
    EXPECT_EQ(SpaceNode::GetLiveCount(), 0);
}

TEST_F(SceneTest, PassesItsEnvironmentToTheRenderer) {
    AddCamera();
    scene->Render();
    // Taken once and read again after the second Render(), so the context has to keep the same
    // environment object between frames.
    const render::SceneEnvironment &shown = *scene->GetSceneContext()->GetEnvironment();
    EXPECT_EQ(shown.background.value, 0xFFAAAA4A);
    EXPECT_EQ(shown.ambient, math3d::Color{});
    EXPECT_EQ(std::tuple(shown.fog.mode, shown.fog.density, shown.fog.distance), std::tuple(1, 0, 6000));

    for (uint32_t gray = 0; gray < 256; ++gray) {
        scene->SetAmbientColor(gray * 0x01010101);
        ASSERT_EQ(scene->GetAmbientColor().value, gray * 0x01010101);
    }
    // The bytes are alpha, red, green and blue: 0x33 is 51, and 51 / 255 = 0.2.
    scene->SetAmbientColor(0x00FF0033);
    scene->SetFogParams({2, 4, 0xFF00FF00, 10, 20, 0.5f, 3, 4, 0.25f});
    scene->Render();
    EXPECT_EQ(shown.ambient, (math3d::Color{1, 0, 0.2f, 0}));
    const render::SceneEnvironment::Fog &fog = shown.fog;
    EXPECT_EQ(fog.color, (math3d::Color{0, 1, 0, 1}));
    EXPECT_EQ(std::tie(fog.mode, fog.start, fog.end, fog.density, fog.minHeight, fog.maxHeight, fog.heightDensity),
              std::tuple(4, 10, 20, 0.5f, 3, 4, 0.25f));
    EXPECT_EQ(fog.distance, 0);
}

TEST_F(SceneTest, PrintsStatistics) {
    AddCamera();
    Place(*scene, new FakeModel, {}), Place(*scene, new FakeModel, {});
    log.SetLevel(common::LogLevel::Statistics);
    scene->PrintStatistics();
    EXPECT_TRUE(log.Has("Total object count: 3"));
    EXPECT_TRUE(log.Has("\t " + std::to_string(TypeId::kModel) + " object count: 2//3"));
}

} // namespace
} // namespace kivo::world
