// How the world treats the script wrappers of its objects, and their callbacks. Uses minimal script types that own
// their objects like the real ones.

#include "engine/script/Module.h"
#include "engine/script/WeakWrapper.h"
#include "engine/world/scene/IObjectGroup.h"
#include "engine/world/space/IReachCallback.h"
#include "tests/support/Script.h"
#include "tests/support/world/WorldFixture.h"

#include <limits>

namespace kivo::world {
namespace {

using namespace python;
using namespace tests;
using math3d::Vector3;

// The wrapper owns its object. When Python frees the wrapper, Detach hands the object over, or
// null if it was destroyed before, so nothing is released twice.
struct Thing : WeakWrapper<ISpaceObject> {
    ~Thing() override {
        if (ISpaceObject *object = Detach()) SafeReleaseWithChildren(*object);
    }
    void RaiseDestroyed(Use) const { Raise(PyExc_RuntimeError, "dead"); }
};

struct Stage : WeakWrapper<IScene> {
    ~Stage() override {
        if (IScene *scene = Detach()) scene->Release();
    }
    void RaiseDestroyed(Use) const { Raise(PyExc_RuntimeError, "dead"); }
};

void CreateThing(Thing &self) {
    ISpaceObject &object = *new Probe;
    // The script link lets the object find its wrapper again through GetScriptObject.
    self.Attach(object, &object.GetScriptLink());
}

void CreateStage(Stage &self) {
    IScene &scene = *World::Instance().CreateScene({});
    self.Attach(scene, &scene.GetScriptLink());
}

constexpr Methods<Thing> kThingMethods = {Method<SafeReleaseWithChildren>("destroy", "")};
// IsAlive belongs to the wrapper and not to the object, so scripts can still read `valid` after
// the object is gone.
constexpr Attributes<Thing> kThingAttributes = {ReadOnly<&Wrapper::IsAlive>("valid")};
constexpr Methods<Stage> kStageMethods = {Method<&IScene::Release>("destroy", "")};
constexpr Attributes<Stage> kStageAttributes = {ReadOnly<&Wrapper::IsAlive>("valid")};

void CreateThingsModule() {
    PyObject *module = CreateModule({.name = "things"});
    AddType<Thing>(
        module,
        {.name = "things.thing", .methods = kThingMethods, .attributes = kThingAttributes, .init = Init<CreateThing>});
    AddType<Stage>(
        module,
        {.name = "things.stage", .methods = kStageMethods, .attributes = kStageAttributes, .init = Init<CreateStage>});
}
// This initializer runs with the static ones, so the module is announced before a test tries to
// import it.
const bool usesScripts = UseInterpreter(CreateThingsModule);

// Evaluates a script expression to a callable and holds a reference to it until Release deletes
// the callback. Instances must therefore come from new, and whoever takes one over must release it
// exactly once.
class ScriptCallback final : public IReachCallback {
public:
    explicit ScriptCallback(const char *expression)
        : callable_(Ref::Take(PyRun_String(expression, Py_eval_input, Globals(), Globals()))) {}
    void Release() override { delete this; }
    void Invoke(PyObject *target) override {
        // The nullptr ends the argument list. If the script raises, the call returns null, and the
        // failed expectation prints the Python error.
        EXPECT_TRUE(Ref::Take(PyObject_CallFunctionObjArgs(callable_.Get(), target, nullptr))) << TakeError();
    }
    bool IsSame(const void *callable) const override { return callable == callable_.Get(); }
    void VisitScripts(Visitor &visit) override { visit(callable_); }

private:
    Ref callable_;
};

class WrapperTest : public WorldTest {
protected:
    // `heard` records in order what the scripts notice: 'del' when a Thing dies, a pair of the
    // name and `target is a` when a Callback is called, and 'del ' plus the name when a Callback
    // dies. `last_words` lets a test run code in the middle of a destructor.
    void SetUp() override {
        Run("import things\n"
            "heard = []\n"
            "class Thing(things.thing):\n"
            "    last_words = None\n"
            "    def __del__(self):\n"
            "        heard.append('del')\n"
            "        if self.last_words: self.last_words()\n"
            "class Callback(object):\n"
            "    def __init__(self, name): self.name = name\n"
            "    def __call__(self, target): heard.append((self.name, target is a))\n"
            "    def __del__(self): heard.append('del ' + self.name)\n"
            "a, b, c = Thing(), Thing(), Thing()\n"
            "stage = None");
    }
    // Drops the script references while the fixture still exists, because the wrappers release
    // their native objects when they die.
    void TearDown() override { Run("a = b = c = stage = None"); }

    // A failed ASSERT only leaves Run, so the calling test goes on after a script error.
    static void Run(const char *code) { ASSERT_EQ(Execute(code), ""); }
    // Walks over a copy, because popping from the list being walked would skip entries. `heard` is
    // empty afterwards.
    static std::string TakeEvents() { return Evaluate("[heard.pop(0) for _ in heard[:]]"); }
    template <class T = Thing>
    static auto *Native(const char *name) {
        // The dictionary only lends its reference, so the returned pointer does not keep the
        // wrapper alive.
        return Instance<T>::Of(PyDict_GetItemString(Globals(), name)).Get();
    }
};

TEST_F(WrapperTest, AnObjectKeepsItsWrapperWhileItsNodeHasAParent) {
    ISpaceObject *a = Native("a");
    // One reference belongs to the script variable `a`. What remains after subtracting it is held
    // by the world.
    const auto holds = [&] { return Py_REFCNT(a->GetScriptObject()) - 1; };
    SpaceNode *node = NewSpaceNode();
    node->AttachObject(a);
    EXPECT_EQ(holds(), 0);
    scene->AddNode(node);
    EXPECT_EQ(holds(), 1);
    node->DetachObject();
    EXPECT_EQ(holds(), 0);
    node->AttachObject(a);
    EXPECT_EQ(holds(), 1);

    // The reference held on behalf of the attached node is now the last one, so the destructor
    // must not run yet.
    Run("a = None");
    EXPECT_EQ(TakeEvents(), "[]");
    // After it has been removed, the caller owns the node. It still exists, but without a wrapper.
    node->RemoveFromParent();
    EXPECT_EQ(TakeEvents(), "['del']");
    EXPECT_EQ(node->GetObject(), a);
    EXPECT_EQ(a->GetScriptObject(), nullptr);
    node->Release();
}

TEST_F(WrapperTest, AFreeTreeIsDeletedWithItsWrapper) {
    // Other nodes may exist already, so the test compares with this count and not with 0.
    const int live = SpaceNode::GetLiveCount();
    scene->AddObject(Native("a"))->AddChild(Native("b"), false);
    scene->RemoveObject(Native("a"));
    // Nothing but the variable holds the wrapper of the removed tree. Its destructor releases the
    // object with its children, which also invalidates b, although the wrapper of b lives on.
    Run("a = None");
    EXPECT_EQ(Evaluate("b.valid"), "False");
    EXPECT_EQ(SpaceNode::GetLiveCount(), live);
}

// Runs a script that destroys the parent or the whole scene from the destructor of the deepest
// object, while the nodes above it may be in the middle of their own release.
TEST_F(WrapperTest, DestructorsRunAfterTheGraphIsConsistent) {
    // `a.valid and` skips the call if releasing the top node has already destroyed a.
    const char *const lastWords[] = {"lambda: a.valid and a.destroy()", "lambda: stage.destroy()"};
    const std::function<void(ISpaceNode &)> operations[] = {
        [](ISpaceNode &top) { top.Release(); },
        [](ISpaceNode &top) { top.GetChild(0)->Release(); },
    };
    for (const char *words : lastWords)
        for (const auto &operate : operations) {
            // Here a is a plain things.thing, which reports no 'del'. Only b and c are heard
            // later. Clearing `heard` drops what the replaced objects reported.
            Run("a, b, c, stage = things.thing(), Thing(), Thing(), things.stage()\ndel heard[:]");
            ISpaceNode *top = Native<Stage>("stage")->AddObject(Native("a"));
            top->AddChild(Native("b"), false)->AddChild(Native("c"), false);
            // After this, only the world holds the wrappers of b and c, so releasing their nodes
            // runs the destructors.
            Run((std::string("c.last_words = ") + words + "\nb = c = None").c_str());
            operate(*top);
            EXPECT_EQ(TakeEvents(), "['del', 'del']") << words;
            EXPECT_EQ(Evaluate("a.valid"), "False") << words;
        }
}

TEST_F(WrapperTest, TheActiveSceneKeepsItsWrapper) {
    Run("stage = things.stage()");
    IScene *stage = Native<Stage>("stage");
    world.SetActiveScene(stage);
    world.SetActiveScene(scene);
    EXPECT_FALSE(stage->IsActive());
    // The scene is no longer active, so the reference of the variable is the only one left.
    EXPECT_EQ(Py_REFCNT(stage->GetScriptObject()), 1);

    world.SetActiveScene(stage);
    stage->AddObject(Native("a"));
    // The active scene survives the loss of its variable. Once another scene becomes active, the
    // wrapper dies and releases the scene together with a.
    Run("stage = None");
    EXPECT_EQ(world.GetSceneCount(), 2);
    world.SetActiveScene(scene);
    EXPECT_EQ(world.GetSceneCount(), 1);
    EXPECT_EQ(Evaluate("a.valid"), "False");
}

TEST_F(WrapperTest, ASceneCanBeDeletedWithEverythingInIt) {
    struct : ISpaceNode::IListener {
        void OnNodeRelease(ISpaceNode &) override { ++releases; }
        int releases = 0;
    } listener;
    Run("stage = things.stage()");
    IScene *stage = Native<Stage>("stage");
    world.SetActiveScene(stage);
    stage->CreateCamera(true);
    stage->CreateLight(render::LightType(1));
    ISpaceNode *a = stage->AddObject(Native("a")), *b = stage->AddObject(Native("b"));
    stage->GetRootNode()->FindChild("Preload")->AddChild(Native("c"), false)->AddListener(&listener);
    stage->GetObjectGroup("things", true)->AddObject(Native("a"));
    // At speed 1, a covers 2 of its 100 units in the 2 ms below and is still moving when the scene
    // is destroyed. In the same time b arrives, but its arrival waits in the event queue.
    a->MoveTo({100, 0, 0}, {.speed = 1, .onReach = new ScriptCallback("Callback('on its way')")});
    b->MoveTo({1, 0, 0}, {.speed = 1, .onReach = new ScriptCallback("Callback('arrived')")});
    world.Render(2);

    Run("b = None\nstage.destroy()");
    game.events.Process();
    // Both callbacks are deleted without having been called, even the one whose arrival was
    // waiting. The single 'del' is b, as the script still holds a and c. Sorting makes the order
    // of destruction irrelevant.
    EXPECT_EQ(Evaluate("sorted(heard)"), "['del', 'del arrived', 'del on its way']");
    EXPECT_EQ(Evaluate("stage.valid, a.valid, c.valid"), "(False, False, False)");
    EXPECT_EQ(listener.releases, 1);
    EXPECT_EQ(world.GetActiveScene(), nullptr);
    EXPECT_FALSE(log.Has("[ERROR]"));
}

class MoveToTest : public WrapperTest {
protected:
    void SetUp() override {
        WrapperTest::SetUp();
        node = scene->AddObject(Native("a"));
    }
    // The speed is in units per millisecond. MoveTo takes over the callback, even if it refuses
    // the move.
    void Send(const Vector3 &target, const char *name = "x", float speed = 0.5f) {
        const std::string callback = std::string("Callback('") + name + "')";
        node->MoveTo(target, {.speed = speed, .onReach = new ScriptCallback(callback.c_str())});
    }
    // Arrivals are only queued while nodes are stepped. The scripts hear of them when the events
    // are processed.
    std::string Step(float milliseconds) {
        scene->StepMovingNodes(milliseconds);
        game.events.Process();
        return TakeEvents();
    }

    ISpaceNode *node = nullptr;
};

TEST_F(MoveToTest, ArrivesOnTimeAndReportsOnce) {
    // The lambda captures nothing, so the counter must be static. It is reset by hand because it
    // would keep its value if the test were repeated.
    static int moves;
    moves = 0;
    world.SetNodeMoveCallback([](ISpaceNode &) { ++moves; });
    AddCamera();
    world.SetActiveScene(scene);
    Send({10, 0, 0});
    world.Update(5);
    world.Render(3);
    // Update and Render both move the node: (5 + 3) ms * 0.5 = 4 units.
    EXPECT_EQ(node->GetWorldPosition(), (Vector3{4, 0, 0}));
    EXPECT_EQ(Step(12), "[]"); // at the target, but not past it
    EXPECT_TRUE(node->IsMoving());
    EXPECT_EQ(Step(8), "[('x', True), 'del x']");
    EXPECT_EQ(node->GetWorldPosition(), (Vector3{10, 0, 0}));
    EXPECT_FALSE(node->IsMoving());
    EXPECT_EQ(Step(8), "[]");
    // The node was moving during the steps of 5, 3, 12 and 8 ms. The last 8 ms come after the
    // arrival and do not count.
    EXPECT_EQ(moves, 4);
}

TEST_F(MoveToTest, SmallStepsFarFromTheOriginAreNotLost) {
    // At this distance, floats have steps of 0.001. The node moves by 0.0014 along x and 0.0003 along z.
    node->SetWorldPosition({9000, 0, 9000});
    // Adding 0.0003 to a float near 9000 gives the same float again, as it is less than half a
    // step. Progress along z must therefore not be kept in the rounded position alone.
    Send({9010, 0, 9002}, "x", 0.00035f);
    // The way is about 10.2 units long and a step covers 0.0014, so about 7300 steps are needed.
    // The limit ends the loop if the node gets stuck.
    for (int step = 0; step < 10000 && node->IsMoving(); ++step) scene->StepMovingNodes(4);
    EXPECT_EQ(Step(0), "[('x', True), 'del x']");
    EXPECT_EQ(node->GetWorldPosition(), (Vector3{9010, 0, 9002}));
}

TEST_F(MoveToTest, ATargetAtTheStartIsReportedImmediately) {
    Send({10, 0, 0}, "old");
    const Vector3 start = {0, 5, 0};
    // Start and target are the same point, so the way has no length. This move also replaces the
    // first one, whose callback is deleted without a call.
    node->MoveTo(start, {.speed = 1, .start = &start, .onReach = new ScriptCallback("Callback('new')")});
    EXPECT_EQ(Step(100), "['del old', ('new', True), 'del new']");
    EXPECT_EQ(node->GetWorldPosition(), start);
}

TEST_F(MoveToTest, AnArrivalDoesNotDelayOtherNodes) {
    ISpaceNode *second = scene->AddObject(Native("b")), *third = scene->AddObject(Native("c"));
    // This node arrives after 2 of the 10 ms and stops moving in the middle of the step. The two
    // that set out later must still cover their full 10 units.
    Send({1, 0, 0});
    for (ISpaceNode *other : {second, third}) other->MoveTo({0, 0, 100}, {.speed = 1});
    Step(10);
    for (ISpaceNode *other : {second, third}) EXPECT_EQ(other->GetWorldPosition(), (Vector3{0, 0, 10}));
}

TEST_F(MoveToTest, StoppedMovesReportNoArrival) {
    const std::function<void()> stops[] = {[&] { node->StopMoving(); }, [&] { node->MoveTo({}, {.speed = 1}); },
                                           [&] { node->RemoveFromParent(), scene->AddNode(node); }};
    for (const auto &stop : stops) {
        node->SetPosition({});
        Send({1, 0, 0});
        // 10 ms * 0.5 is more than the distance of 1, so the arrival is already queued when the
        // move is stopped. Stopping must withdraw it.
        scene->StepMovingNodes(10);
        stop();
        EXPECT_EQ(Step(10), "['del x']");
    }
    EXPECT_FALSE(log.Has("[ERROR]"));
}

TEST_F(MoveToTest, TheCallbackMayDestroyItsObject) {
    // The target is gone when the callback returns, so the code that called it must not use the
    // node afterwards.
    node->MoveTo({1, 0, 0}, {.speed = 1, .onReach = new ScriptCallback("lambda target: target.destroy()")});
    Step(2);
    EXPECT_EQ(Evaluate("a.valid"), "False");
    EXPECT_FALSE(log.Has("[ERROR]"));
}

TEST_F(MoveToTest, RefusesInvalidMoves) {
    // NaN needs rows of its own, because each ordered comparison with it is false and a check like
    // `speed <= 0` would let it pass.
    constexpr float kNan = std::numeric_limits<float>::quiet_NaN(), kInfinity = std::numeric_limits<float>::infinity();
    ISpaceNode *const first = node, *const below = node->AddChild(Native("b"), false), *const free = NewSpaceNode();
    const struct {
        ISpaceNode *node;
        Vector3 target;
        float speed;
        const char *message;
    } cases[] = {
        {first, {1, 0, 0}, 0, "Invalid moveto speed!"},
        {first, {1, 0, 0}, kNan, "Invalid moveto speed!"},
        {first, {kNan, 0, 0}, 1, "there is no way to the target!"},
        {first, {kInfinity, 0, 0}, 1, "there is no way to the target!"},
        {free, {1, 0, 0}, 1, "Moveto() failed, space node is not in scene!"},
        {below, {1, 0, 0}, 1, "Moveto() failed, only useful for space node which is in first level!"},
    };
    for (const auto &row : cases) {
        log.Clear();
        // Send and Step work on the member, so it is pointed at the node of the row.
        node = row.node;
        Send(row.target, "x", row.speed);
        EXPECT_TRUE(log.Has(row.message)) << row.message;
        // A refused move still deletes its callback and never calls it.
        EXPECT_EQ(Step(100), "['del x']");
        EXPECT_EQ(node->GetWorldPosition(), Vector3{});
    }
    free->Release();
}

} // namespace
} // namespace kivo::world
