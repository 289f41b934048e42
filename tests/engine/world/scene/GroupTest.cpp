/*
 * Checks the two kinds of groups in a scene: object groups, which give members a mask bit and
 * shared properties, and the group that chooses levels of detail for models. An object group takes
 * one of 128 slots, and its slot decides its bit, so releasing or reusing a group must also clear
 * that bit from its members. Objects have to be in the scene to join, and leave their groups when
 * they are removed from it.
 */
#include "engine/world/objects/IObjectMgr.h"
#include "engine/world/scene/ObjectGroup.h"
#include "tests/support/world/FakeModel.h"
#include "tests/support/world/WorldFixture.h"

namespace kivo::world {
namespace {

using namespace tests;
using GroupTest = WorldTest;

TEST_F(GroupTest, ASceneHas128Groups) {
    Probe &everywhere = Place(*scene, new Probe, {});
    // One member in each group keeps all 128 in use, since an empty group without properties could
    // be reused for the next name.
    for (int i = 0; i < 128; ++i)
        ASSERT_TRUE(scene->GetObjectGroup(std::to_string(i).c_str(), true)->AddObject(&everywhere));
    EXPECT_EQ(scene->GetObjectGroup("128", true), nullptr);
    EXPECT_TRUE(log.Has("No place for the object group 128: the scene has 128 already!"));
    log.Clear();
    EXPECT_EQ(scene->GetObjectGroupAt(128), nullptr);
    // Slot i is bit 31 - i % 32 of word i / 32. Slot 33 is bit 30 of the second word, 0x40000000,
    // and slot 127 is the lowest bit of the last.
    EXPECT_EQ(scene->GetObjectGroup("0", true)->GetMask(), (GroupMask{{0x80000000, 0, 0, 0}}));
    EXPECT_EQ(scene->GetObjectGroup("33", false)->GetMask(), (GroupMask{{0, 0x40000000, 0, 0}}));
    EXPECT_EQ(scene->GetObjectGroupAt(127)->GetMask(), (GroupMask{{0, 0, 0, 1}}));

    Probe &probe = Place(*scene, new Probe, {});
    for (uint32_t i : {0, 5, 33, 127}) scene->GetObjectGroupAt(i)->AddObject(&probe);
    scene->GetObjectGroupAt(33)->Release();
    // Releasing group 33 clears its bit and leaves slots 0, 5 and 127: 0x80000000 + 0x04000000 in
    // the first word and 1 in the last. The next new group gets the free slot.
    EXPECT_EQ(probe.GetGroupMask(), (GroupMask{{0x84000000, 0, 0, 1}}));
    EXPECT_EQ(scene->GetObjectGroup("new", true)->GetMask(), GroupMask::Of(33));

    scene->RemoveObject(&probe);
    EXPECT_EQ(probe.GetGroupMask(), GroupMask{});
    for (uint32_t i : {0, 5, 127}) EXPECT_EQ(scene->GetObjectGroupAt(i)->GetCount(), 1);
    EXPECT_FALSE(scene->GetObjectGroupAt(0)->AddObject(&probe));
    EXPECT_TRUE(log.Lines().empty());
    SafeReleaseWithChildren(probe);
}

TEST_F(GroupTest, ReusesEmptyGroupsWithoutProperties) {
    for (int i = 0; i < 128; ++i) scene->GetObjectGroup(std::to_string(i).c_str(), true);
    for (int i = 0; i < 126; ++i) scene->GetObjectGroupAt(uint32_t(i))->SetProperty(IObjectGroup::kVisibility, 1);
    // Slots 0 to 125 have a property and 126 has an opacity, so 127 is the only one to reuse. "b"
    // takes it over from "a", whose name is then unknown.
    static_cast<ObjectGroup *>(scene->GetObjectGroupAt(126))->SetOpacity(this, 0.5f);
    EXPECT_EQ(scene->GetObjectGroup("a", true)->GetMask(), GroupMask::Of(127));
    EXPECT_EQ(scene->GetObjectGroup("b", true)->GetMask(), GroupMask::Of(127));
    EXPECT_EQ(scene->GetObjectGroup("a", false), nullptr);
    EXPECT_TRUE(log.Lines().empty());
}

TEST_F(GroupTest, HidesCurrentAndLaterMembers) {
    AddCamera();
    IObjectGroup &group = *scene->GetObjectGroup("walls", true);
    std::vector<Probe *> probes;
    for (const char *name : {"early", "late", "outsider"}) {
        probes.push_back(&Place(*scene, new Probe(name), {0, 0, 10}));
        probes.back()->Record(journal, {"opaque"});
    }
    EXPECT_TRUE(group.AddObject(probes[0]));
    EXPECT_FALSE(group.AddObject(probes[0]));
    group.SetProperty(1, 0);
    EXPECT_FALSE(group.HasProperty(0) || group.HasProperty(1));
    group.SetProperty(0, 0);
    // A member that joins later gets the group's current visibility, so only the outsider is
    // drawn.
    group.AddObject(probes[1]);
    scene->Render();
    EXPECT_EQ(journal.Take(), "outsider.opaque");
    group.SetProperty(0, 1);
    EXPECT_TRUE(probes[0]->IsVisible() && probes[1]->IsVisible());
}

TEST_F(GroupTest, VisitorsMayDeleteMembers) {
    IObjectGroup &group = *scene->GetObjectGroup("all", true);
    std::vector<Probe *> probes;
    for (const char *name : {"a", "b", "c", "d"}) probes.push_back(&Place(*scene, new Probe(name), {}));
    for (int i : {2, 0, 3, 1}) group.AddObject(probes[i]);
    ObjectQuery visit([&](ISpaceObject &object, int) {
        journal.Write(object.GetName().View(), "seen");
        if (&object == probes[2]) SafeReleaseWithChildren(*probes[0]);
        if (&object == probes[3]) group.Release();
    });
    // Members are visited in the order they joined: c, a, d, b. Visiting c deletes a, and visiting
    // d releases the group itself, which ends the visit before b.
    group.ForEach(visit);
    EXPECT_EQ(journal.Take(), "c.seen d.seen");
}

TEST_F(GroupTest, ModelsUpdateTheirDetailEverySixtiethTime) {
    AddCamera().GetSpaceNode()->SetPosition({1, 2, 3});
    ILODGroup &lod = scene->GetLODGroup();
    FakeModel &model = Place(*scene, new FakeModel, {}), &leaver = Place(*scene, new FakeModel, {});
    const auto choicesAfter = [&](int updates) {
        while (updates-- > 0) scene->Update(1);
        return model.lodChoices;
    };
    EXPECT_EQ(choicesAfter(10), 0); // updates without models do not count
    EXPECT_TRUE(lod.AddModel(&model) && lod.AddModel(&leaver));
    EXPECT_FALSE(lod.AddModel(&model));
    scene->RemoveObject(&leaver);
    // Leaving the scene also took the model out of this group, and it cannot join again from
    // outside.
    EXPECT_FALSE(lod.AddModel(&leaver));
    EXPECT_EQ(choicesAfter(1), 1);
    EXPECT_EQ(choicesAfter(58), 1);
    lod.SetEnable(false);
    EXPECT_EQ(choicesAfter(100), 1);
    lod.SetEnable(true);
    // The first update after enabling makes a choice. The next 59 make none and the one after them
    // does, a distance of 60.
    EXPECT_EQ(choicesAfter(1), 2);
    EXPECT_EQ(choicesAfter(59), 2);
    EXPECT_EQ(choicesAfter(1), 3);
    EXPECT_THAT(model.lodCamera, IsNear({1, 2, 3}));
    EXPECT_EQ(leaver.lodChoices, 0);
    SafeReleaseWithChildren(leaver);
}

TEST_F(GroupTest, LevelsOfDetailAffectModelsByName) {
    AddCamera();
    ILODGroup &lod = scene->GetLODGroup();
    FakeModel &named = Place(*scene, new FakeModel, {}), &other = Place(*scene, new FakeModel, {});
    EXPECT_TRUE(lod.AddLevel("Model", {100, 50}) && lod.AddLevel("Light", {10, 5}));
    // A level's name must be new when it is added, and must exist when a model or new distances
    // refer to it.
    EXPECT_FALSE(lod.AddLevel("Model", {}) || lod.AddModel(&named, "none") || lod.SetLevel("none", {}));
    LodDistances distances;
    EXPECT_STREQ(lod.GetLevel(0, distances), "Light"); // its hash is negative
    EXPECT_EQ(distances, (LodDistances{10, 5}));
    EXPECT_EQ(lod.GetLevel(2, distances), nullptr);

    EXPECT_TRUE(lod.AddModel(&named, "Model"));
    EXPECT_EQ(std::pair(named.maxVisible, named.farAway), std::pair(100.f, 50.f));
    named.lodGroup = "Model";
    EXPECT_TRUE(lod.AddModel(&named) && lod.AddModel(&other));
    EXPECT_TRUE(lod.SetLevel("Model", {300, 200}));
    EXPECT_EQ(std::tuple(named.maxVisible, named.farAway, named.lodChoices), std::tuple(300, 200, 1));
    // SetLevel reaches the models whose lodGroup has that name. The other model has joined without
    // one and keeps its values.
    EXPECT_EQ(std::tuple(other.maxVisible, other.lodChoices), std::tuple(-1, 0));
    EXPECT_TRUE(lod.RemoveLevel("Model"));
    EXPECT_EQ(named.lodGroup, "");
    EXPECT_FALSE(lod.GetLevelByName("Model", distances));
}

} // namespace
} // namespace kivo::world
