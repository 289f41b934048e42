#include "engine/world/objects/IObjectMgr.h"
#include "engine/world/scene/IObjectGroup.h"
#include "engine/world/space/IAttribute.h"
#include "tests/support/world/FakeModel.h"
#include "tests/support/world/WorldFixture.h"

#include <deque>

namespace kivo::world {
namespace {

using namespace tests;
using GraphTest = WorldTest;

struct Listener : ISpaceNode::IListener {
    explicit Listener(std::function<void(std::string_view)> callback) : callback(callback) {}
    void OnAttachObject(ISpaceNode &, ISpaceObject &) override { callback("attach"); }
    void OnDetachObject(ISpaceNode &, ISpaceObject &) override { callback("detach"); }
    void OnRemoveChild(ISpaceNode &, ISpaceNode &) override { callback("remove"); }
    void OnAddChild(ISpaceNode &, ISpaceNode &) override { callback("add"); }
    void OnNodeRelease(ISpaceNode &) override { callback("release"); }
    void OnLeaveScene(IScene &) override { callback("leave"); }
    void OnEnterScene(IScene &) override { callback("enter"); }
    std::function<void(std::string_view)> callback;
};

TEST_F(GraphTest, FindsChildrenByName) {
    SpaceNode *top = NewSpaceNode();
    for (const char *name : {"a", "b", "a", "d"}) top->AddChild(NewSpaceNode(name), false);
    EXPECT_EQ(top->FindChild("a"), top->GetChild(0));
    top->FindChild("b")->Release();
    EXPECT_EQ(top->FindChild("d"), top->GetChild(1));
    top->GetChild(1)->SetName("e");
    EXPECT_EQ(top->FindChild("d"), nullptr);
    EXPECT_EQ(top->FindChild("e"), top->GetChild(1));
    EXPECT_EQ(top->FindChild(nullptr), nullptr);
    EXPECT_EQ(top->GetChild(3), nullptr);
    EXPECT_THAT(top->GetName().c_str(), testing::MatchesRegex("node_[0-9]+"));
    top->Release();
}

TEST_F(GraphTest, RefusedChangesHaveNoEffect) {
    SpaceNode *top = NewSpaceNode("top"), *below = NewSpaceNode("below");
    auto *attached = new Probe, *loose = new Probe;
    top->AddChild(below, false);
    below->AttachObject(attached);
    ISpaceNode *root = scene->GetRootNode();
    const struct {
        std::function<bool()> attempt;
        const char *message;
    } cases[] = {
        {[&] { return top->AddChild(static_cast<ISpaceObject *>(nullptr), false); }, "invalid child pointer"},
        {[&] { return top->AddChild(static_cast<ISpaceNode *>(nullptr), false); }, nullptr},
        {[&] { return scene->AddNode(below); }, "object has parent already! parent name top, object name below"},
        {[&] { return scene->AddObject(attached); }, "object has parent already!"},
        {[&] { return top->AddChild(root, false); }, "child belong to different scene!"},
        {[&] { return below->AddChild(top, false); }, nullptr},
        {[&] { return top->AddChild(top, false); }, nullptr},
        {[&] { return below->RemoveChild(top); }, "Not my child!"},
        {[&] { return top->AttachObject(nullptr); }, "invalid space object!"},
        {[&] { return top->AttachObject(attached); }, "has object attached already!"},
        {[&] { return below->AttachObject(loose); }, "has object attached already!"},
        {[&] { return root->AttachObject(loose); }, "You can't attach object to scene root node!"},
        {[&] { return root->Release(), false; }, "You can't release scene root node! "},
        {[&] { return scene->AddObject(nullptr); }, "Scene::AddObject failed: invalid space object!"},
        {[&] { return scene->RemoveObject(nullptr); }, "Scene::RemoveObject failed: invalid object!"},
        {[&] { return scene->RemoveObject(attached); }, "object is not in this scene!"},
    };
    for (const auto &row : cases) {
        SCOPED_TRACE(&row - cases);
        log.Clear();
        EXPECT_FALSE(row.attempt());
        EXPECT_TRUE(row.message ? log.Has(row.message) : log.Lines().empty());
        EXPECT_EQ(top->GetChildCount(), 1);
        EXPECT_EQ(top->GetParent(), nullptr);
        EXPECT_EQ(below->GetObject(), attached);
        EXPECT_EQ(loose->GetSpaceNode(), nullptr);
    }
    loose->Release();
    top->Release();
}

TEST_F(GraphTest, NotifiesListenersAndObjectsInOrder) {
    Listener listener([&](std::string_view event) { journal.Write("node", event); });
    SpaceNode *node = NewSpaceNode();
    EXPECT_TRUE(node->AddListener(&listener));
    EXPECT_FALSE(node->AddListener(&listener));
    auto *a = new Probe("a"), *b = new Probe("b");
    for (Probe *probe : {a, b}) probe->Record(journal, {"enter", "leave", "end"});
    node->AttachObject(a);
    node->AddChild(b, false);
    EXPECT_EQ(journal.Take(), "node.attach node.add");
    scene->AddNode(node);
    EXPECT_EQ(journal.Take(), "a.enter node.enter b.enter");
    EXPECT_EQ(SpaceNode::Of(b->GetSpaceNode())->GetDepth(), 3);
    EXPECT_TRUE(scene->RemoveObject(b));
    EXPECT_EQ(journal.Take(), "node.remove b.leave");
    node->AddChild(b, false);
    EXPECT_EQ(node->DetachObject(), a);
    EXPECT_EQ(journal.Take(), "node.add b.enter node.detach node.leave a.leave");
    node->AttachObject(a);
    journal.Take();
    node->Release();
    EXPECT_EQ(journal.Take(), "node.release a.leave b.leave b.end a.end");
}

TEST_F(GraphTest, ListenersRemovedDuringAnEventAreSkipped) {
    SpaceNode *node = NewSpaceNode();
    auto second = std::make_unique<Listener>([](std::string_view) { ADD_FAILURE(); });
    Listener first([&](std::string_view) {
        node->RemoveListener(second.get());
        second.reset();
    });
    node->AddListener(&first);
    node->AddListener(second.get());
    node->Release();
    EXPECT_FALSE(second);
}

// Deletes each node in each callback. The scene must stay consistent, and no node may be left at the end.
TEST_F(GraphTest, CallbacksMayReleaseAnyNode) {
    AddCamera();
    const int liveBefore = SpaceNode::GetLiveCount();
    for (int victim = 0; victim < 4; ++victim)
        for (int moment = 0, calls = 1; moment < calls; ++moment) {
            SCOPED_TRACE(testing::Message() << "node " << victim << " in call " << moment);
            // Node 0 has the children 1 and 3. Node 1 has the child 2.
            ISpaceNode *nodes[4];
            calls = 0;
            const auto strike = [&](std::string_view) {
                if (calls++ == moment && nodes[victim]) nodes[victim]->Release();
            };
            std::deque<Listener> listeners;
            for (ISpaceNode *&node : nodes) {
                node = NewSpaceNode();
                auto *model = new FakeModel;
                model->needsUpdate = model->isTransparent = true;
                node->AttachObject(model);
                model->onEvent = strike;
                node->AddListener(&listeners.emplace_back([&](std::string_view event) {
                    if (event == "release") node = nullptr;
                    strike(event);
                }));
            }
            const auto link = [&](int parent, int child) {
                if (nodes[parent] && nodes[child]) nodes[parent]->AddChild(nodes[child], false);
            };
            link(0, 1), link(1, 2), link(0, 3);
            scene->AddNode(nodes[0]);
            for (ISpaceNode *node : nodes)
                if (node) scene->GetObjectGroup("all", true)->AddObject(node->GetObject());
            scene->Update(1);
            scene->Render();
            if (nodes[1]) nodes[1]->RemoveFromParent();
            link(0, 1);
            if (ISpaceObject *object = nodes[3] ? nodes[3]->DetachObject() : nullptr) object->Release();
            for (ISpaceNode *&node : nodes)
                if (node) node->Release();

            ISpaceObject *found[1];
            EXPECT_EQ(scene->QueryBoxObjects({-1, -1, -1}, {1, 1, 1}, found), 0);
            EXPECT_EQ(scene->GetObjectMgr(TypeId::kModel)->GetObjectCount(), 0);
            EXPECT_EQ(scene->GetObjectGroup("all", true)->GetCount(), 0);
            ASSERT_EQ(SpaceNode::GetLiveCount(), liveBefore);
            EXPECT_FALSE(log.Has("[ERROR]"));
            log.Clear();
            scene->Update(1);
        }
}

TEST_F(GraphTest, AListenerMayMoveALeavingNode) {
    Scene *other = NewScene();
    ISpaceNode *node = scene->AddObject(new FakeModel), *child = node->AddChild(new FakeModel, false);
    Listener rescuer([&](std::string_view event) {
        if (event != "leave") return;
        node->RemoveListener(&rescuer);
        node->RemoveFromParent();
        other->AddNode(node);
    });
    node->AddListener(&rescuer);
    std::exchange(scene, other)->Release();
    EXPECT_EQ(child->GetScene(), other);
    ISpaceObject *found[3];
    EXPECT_EQ(other->QueryBoxObjects({}, {}, found), 2);
    EXPECT_EQ(other->GetObjectMgr(TypeId::kModel)->GetObjectCount(), 2);
}

TEST_F(GraphTest, ChildrenInheritProperties) {
    auto *top = new Probe;
    ISpaceNode &node = *scene->AddObject(top);
    const auto addProbe = [](ISpaceNode &parent, uint32_t without = 0) {
        auto *probe = new Probe;
        parent.AddChild(probe, false)->SetInheritFlags(Inherit::kDefault & ~without);
        return probe;
    };
    SpaceNode *empty = NewSpaceNode();
    node.AddChild(empty, false);
    ICamera *camera = scene->CreateCamera(false);
    scene->RemoveObject(camera);
    Probe *child = addProbe(node);
    const struct {
        Probe *probe;
        bool visibility, level, affect;
    } reached[] = {
        {child, true, true, true},
        {addProbe(*child->GetSpaceNode()), true, true, true},
        {addProbe(node, Inherit::kVisible), false, true, true},
        {addProbe(node, Inherit::kRenderLevel), true, false, true},
        {addProbe(*empty), false, false, false},
        {addProbe(*node.AddChild(camera, false)), true, false, true},
    };
    top->SetVisible(false);
    top->SetRenderLevel(-8);
    top->SetRenderLevel(8);
    top->SetRenderLevel(-9);
    top->SetAffectByCamera(false);
    for (const auto &row : reached) {
        SCOPED_TRACE(&row - reached);
        EXPECT_EQ(row.probe->IsVisible(), !row.visibility);
        EXPECT_EQ(row.probe->GetRenderLevel(), row.level ? -8 : 0);
        EXPECT_EQ(row.probe->IsAffectByCamera(), !row.affect);
    }
    top->SetVisible(true);
    for (const auto &row : reached) EXPECT_TRUE(row.probe->IsVisible());
}

TEST_F(GraphTest, ObjectsKeepTheirNameAndOwnTheirPhysics) {
    struct Physics : ISpaceObject::IPhysicsListener {
        explicit Physics(Journal &journal) : journal(journal) {}
        void Release() override { journal.Write("physics", "release"); }
        void OnEnterScene(IScene &) override { journal.Write("physics", "enter"); }
        void OnLeaveScene(IScene &) override { journal.Write("physics", "leave"); }
        void SetPhysicsActive(bool) override {}
        bool IsPhysicsActive() const override { return false; }
        const AABB &GetBounds() const override { return bounds; }
        void SyncToModel() override {}
        Journal &journal;
        AABB bounds;
    } physics(journal), second(journal);
    auto *model = new FakeModel("old");
    model->SetPhysicsListener(&physics);
    model->SetPhysicsListener(&second);
    EXPECT_TRUE(log.Has("SetPhysicsListener() failed!"));
    EXPECT_EQ(model->GetPhysicsListener(), &physics);

    ISpaceNode *node = scene->AddObject(model);
    EXPECT_FALSE(model->SetName("new"));
    EXPECT_TRUE(log.Has("parent name: DefaultScene \n\told name: old \n\tnew name: new"));

    model->Release();
    EXPECT_TRUE(log.Has("you should call SafeReleaseWithChildren(space_object)"));
    EXPECT_EQ(node->GetObject(), nullptr);
    EXPECT_EQ(scene->GetObjectMgr(TypeId::kModel)->GetObjectCount(), 0);
    EXPECT_EQ(journal.Take(), "physics.enter physics.leave physics.release");
}

TEST_F(GraphTest, AttributesAreSortedByName) {
    IAttribute &attributes = scene->GetRootNode()->GetAttribute();
    for (const auto &[name, value] : {std::pair{"b", "1"}, {"\xE9", "2"}, {"A", "3"}, {"b", "4"}, {"gone", "5"}})
        attributes.SetValue(name, value);
    attributes.Remove("gone");
    attributes.Remove("never");
    EXPECT_EQ(attributes.GetCount(), 3);
    EXPECT_EQ(attributes.GetValue("gone"), nullptr);
    IAttributeIter *at = attributes.CreateIterator();
    for (; !at->IsEnd(); at->Next()) journal.Write(at->GetName(), at->GetValue());
    at->Release();
    EXPECT_EQ(journal.Take(), "A.3 b.4 \xE9.2");
}

} // namespace
} // namespace kivo::world
