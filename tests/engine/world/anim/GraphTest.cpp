#include "engine/scriptmodules/MathValues.h"
#include "engine/world/anim/graph/ExitCallbacks.h"
#include "engine/world/anim/graph/PoseBuffer.h"
#include "engine/world/script/WorldModule.h"
#include "tests/support/Script.h"
#include "tests/support/heap/HeapCalls.h"
#include "tests/support/world/AnimFixture.h"

namespace kivo::world {
namespace {

using namespace tests;

const bool usesScripts = UseInterpreter(python::CreateMath3dModule) && UseInterpreter(CreateWorldModule);

constexpr char kHelpers[] = R"(
import weakref
calls = []
def note(): calls.append(1)
def source(clip):
    node = animator.CreateNode('Source')
    node.clipName = clip
    return node
def group(kind, *children):
    node = animator.CreateNode(kind)
    global states
    states = [node.AddChild(child) for child, weight in children]
    for state, (child, weight) in zip(states, children): state.targetWeight = weight
    return node
def play(node):
    global root
    root = node
    animator.SetAnimationTree(node)
)";

// The clips move the arm and the leg along x. They do not move the spine.
class AnimationGraph : public AnimTest {
protected:
    void SetUp() override {
        const auto clip = [](const char *name, float length, float from, float to, bool loop = true) {
            return Clip{name,
                        {0, length},
                        {Slide("arm", {from, 0, 0}, {to, 0, 0}), Slide("leg", {from, 0, 0}, {to, 0, 0})},
                        loop};
        };
        Use(AnimFile{{clip("walk", 1000, 0, 10), clip("run", 2000, 100, 120), clip("once", 300, 0, 3, false),
                      clip("low", 1000, 4, 4), clip("high", 1000, 8, 8), Clip{"pose", {0}, {Stay("arm", {50})}}}}
                .AddEvents("walk", {{"step", 250}}));
        PyDict_SetItemString(Globals(), "animator", player.Share().Get());
        Do(kHelpers);
    }
    void TearDown() override { Do("animator = root = states = a = b = None"); }

    static void Do(const std::string &code) { EXPECT_EQ(Execute(code), "") << code; }
    float ArmAfter(int frames) { return Frames(frames), Local(kArm).x; }
};

TEST_F(AnimationGraph, ASourceSetsThePose) {
    Play("high");
    Do("play(source('walk')); root.timeScale = 2");
    EXPECT_EQ(Frames(2), "step ");
    EXPECT_FLOAT_EQ(Local(kArm).x, 4);
    EXPECT_FLOAT_EQ(Place(kArm).y, 1) << "the spine stands as the skeleton has it";
    Do("root.ignoreEvent = True; root.phase = 0.1");
    EXPECT_EQ(Frames(), "");
    Do("root.ignoreEvent = False; root.timeScale = -1");
    EXPECT_EQ(Frames(4), "step ");
    EXPECT_NEAR(Local(kArm).x, 9, 1e-4);
    Do("animator.DeactivateAnimationTree()");
    EXPECT_NEAR(ArmAfter(2), 9, 1e-4);

    Do("root.timeScale = 1; root.clipName = 'once'; animator.ActivateAnimationTree()");
    EXPECT_FLOAT_EQ(ArmAfter(5), 3);
    EXPECT_EQ(Evaluate("root.phase, round(root.length, 3), round(root.duration, 3)"), "(1.0, 0.3, 0.3)");
    Do("root.phase = 0.5");
    EXPECT_FLOAT_EQ(ArmAfter(1), 2.5);
}

TEST_F(AnimationGraph, FadesToAnAnimation) {
    const auto wearHat = [&] {
        Skeleton merged = player.GetRig().GetSkeleton();
        ASSERT_TRUE(Rig::Merge(merged, MakeSkeleton({{"arm"}, {"hat" + std::to_string(merged.parents.size())}})));
        player.SetRig(std::make_shared<Rig>(merged, player.GetRig().GetSets()));
    };
    player.onTreeChange = [&] { // models do the same
        player.RefreshPose();
        if (!player.IsPoseOfTree()) player.Stop();
    };
    const std::function<void()> cases[] = {
        [&] { Do("play(source('low'))"), Frames(); }, // before any clip has been played
        [&] { Play("pose"), Do("play(source('low'))"), Frames(); },
        [&] { Play("walk"), player.Update(false, placement), Do("play(source('low'))"), Frames(); },
        [&] { Play("walk"), Frames(), Do("play(source('low'))"), Frames(), wearHat(), Frames(); },
        [&] { Play("walk"), Frames(), Do("play(source('low'))"), player.Update(false, placement); },
        [&] { Play("low"), Frames(), Do("play(source('pose'))"); }, // the graph has never been updated
    };
    for (const auto &begin : cases) {
        begin();
        Play("high", {{400, TransitType::Cross}});
        player.SwitchToPlayer();
        EXPECT_NEAR(ArmAfter(2), 6, 1e-4) << &begin - cases;
    }
}

TEST_F(AnimationGraph, EndsARunningFade) {
    Play("low");
    Frames();
    Play("high", {{400, TransitType::Cross}});
    Frames();
    Do("play(source('walk'))");
    Frames(3);
    Play("high", {.startTime = -1});
    player.SwitchToPlayer();
    EXPECT_NEAR(ArmAfter(1), 8, 1e-4);
}

TEST_F(AnimationGraph, EmptyNodesChangeNothing) {
    Do("a = animator.CreateNode('Source'); a.allowMissingAsset = 1; a.clipName = 'fly'");
    for (const std::string empty : {"a", "animator.CreateNode('Source')", "group('Blend')", "group('Layer')"}) {
        Do("b = " + empty + "; play(b)");
        Frames();
        EXPECT_FLOAT_EQ(Place(kArm).y, 1) << empty;
        Do("play(group('Blend', (b, 5), (source('low'), 1), (b, 5)))");
        EXPECT_FLOAT_EQ(ArmAfter(1), 4) << empty;
        EXPECT_EQ(Evaluate("b.duration, b.phase"), "(0.0, 0.0)") << empty;
    }
    Do("play(a); a.clipName = 'walk'");
    EXPECT_FLOAT_EQ(ArmAfter(2), 2);
}

TEST_F(AnimationGraph, CallsTheExitCallbackOncePerPass) {
    const std::pair<const char *, const char *> cases[] = {
        {"play(source('walk')); root.SetExitTimeCallback(0.95, note)", "2"},
        {"play(source('walk')); root.SetExitTimeCallback(0, note)", "2"},
        {"play(source('walk')); root.SetExitTimeCallback(0.25, note)", "3"},
        {"play(source('walk')); root.timeScale = -1; root.SetExitTimeCallback(0.25, note)", "2"},
        {"play(source('once')); root.SetExitTimeCallback(1, note)", "1"},
        {"play(group('Blend', (source('walk'), 1))); root.SetExitTimeCallback(0, note)", "0"},
        {"play(group('Blend', (source('walk'), 1))); root.SynchronizeChildren(); root.SetExitTimeCallback(0.25, note)",
         "3"},
    };
    for (const auto &[setUp, count] : cases) {
        Do(std::string("del calls[:]; ") + setUp);
        Frames(25);
        CallDueExitCallbacks();
        EXPECT_EQ(Evaluate("len(calls)"), count) << setUp;
    }
}

TEST_F(AnimationGraph, ABlendUsesWeightsAndMasks) {
    Do("a, b = source('low'), source('high'); play(group('Blend', (a, 0.25), (b, 0.75)))");
    EXPECT_FLOAT_EQ(ArmAfter(1), 7);
    Do("states[1].SetBoneTreeWeight('spine', 0); states[0].SetBoneWeight('LEG', 0)");
    EXPECT_FLOAT_EQ(ArmAfter(1), 4);
    EXPECT_FLOAT_EQ(Local(kLeg).x, 8);

    Do("play(group('Blend', (a, 1), (b, 0)))");
    Frames();
    Do("root.smoothWeightsDuration = 0.8; root.timeScale = 2; states[0].targetWeight = 0; states[1].targetWeight = 1");
    EXPECT_EQ(Evaluate("a.active, b.active"), "(True, False)");
    EXPECT_FLOAT_EQ(ArmAfter(1), 5);
    EXPECT_EQ(Evaluate("a.active, b.active"), "(True, True)");
    EXPECT_FLOAT_EQ(ArmAfter(4), 8);
    EXPECT_EQ(Evaluate("a.active, b.active"), "(False, True)");
    Do("root.deactivateZeroWeightChild = False");
    EXPECT_EQ(Evaluate("a.active"), "True");
}

TEST_F(AnimationGraph, WeightsWithoutDurationChangeWhilePaused) {
    Do("a, b = source('low'), source('high'); play(group('Blend', (a, 1), (b, 0)))");
    Frames();
    Do("root.timeScale = 0; states[0].targetWeight = 0; states[1].targetWeight = 1");
    EXPECT_FLOAT_EQ(ArmAfter(1), 8);
    EXPECT_EQ(Evaluate("a.active, b.active"), "(False, True)");
    Do("root.smoothWeightsDuration = 1; states[0].targetWeight = 1");
    EXPECT_FLOAT_EQ(ArmAfter(3), 8);

    // Restore the state in the middle of a fade: the weights, and the remaining time.
    Do("root.timeScale = 1; root.smoothWeightsDuration = 0\n"
       "for state, weight in zip(states, (0.75, 0.25)): state.targetWeight = weight\n"
       "root.smoothWeightsDuration = 0.2\n"
       "for state, weight in zip(states, (0.25, 0.75)): state.targetWeight = weight");
    for (const float arm : {6.f, 7.f, 7.f}) EXPECT_FLOAT_EQ(ArmAfter(1), arm);
}

TEST_F(AnimationGraph, SynchronizedChildrenFinishTogether) {
    Do("a, b = source('walk'), source('run'); play(group('Blend', (a, 1), (b, 0))); root.SynchronizeChildren()");
    Frames(2);
    Do("states[1].targetWeight = 1");
    Frames(3);
    EXPECT_EQ(Evaluate("['%.3f' % x for x in (root.duration, root.phase, a.phase, b.phase, a.timeScale)]"),
              "['1.500', '0.400', '0.400', '0.400', '0.667']");
    Do("states[1].SetAsSyncMaster()");
    Frames(2);
    EXPECT_EQ(Evaluate("['%.3f' % x for x in (root.duration, root.phase, a.phase)]"), "['2.000', '0.500', '0.500']");
}

TEST_F(AnimationGraph, LayersOverrideOrAddWithTheirWeightAndMask) {
    const struct {
        const char *layers, *then;
        float arm, leg;
    } cases[] = {
        {"(source('low'), 0.3)", "pass", 4, 4},
        {"(source('low'), 1), (source('high'), 0.5)", "pass", 6, 6},
        {"(source('low'), 1), (source('high'), 0)", "pass", 4, 4},
        {"(source('low'), 1), (source('high'), 1)", "states[1].SetBoneWeight('leg', 0)", 8, 4},
        {"(source('low'), 0), (source('high'), 0.1)", "pass", 8, 8},
        {"(source('low'), 1), (source('high'), 0.25), (source('walk'), 0.5)", "pass", 4.5, 4.5},
        {"(source('low'), 1), (source('run'), 0.5)", "states[1].blendingMode = 1", 5.5, 5.5},
        {"(source('low'), 1), (group('Blend', (source('walk'), 1)), 1)",
         "states[1].blendingMode = 1; states[1].additiveBasePhase = 0.1; states[1].SetBoneWeight('arm', 0)", 4, 6},
    };
    for (const auto &c : cases) {
        Do(std::string("play(group('Layer', ") + c.layers + ")); " + c.then);
        EXPECT_NEAR(ArmAfter(3), c.arm, 1e-4) << c.layers;
        EXPECT_NEAR(Local(kLeg).x, c.leg, 1e-4) << c.layers;
        const size_t before = heapCalls;
        player.Update(true, placement);
        EXPECT_EQ(heapCalls, before);
    }
}

TEST(BoneMixer, AddsLikeTransInfo) {
    const TransInfo start = {{1, 2, 3}, Turn({0.48f, 0.6f, 0.64f}, 0.7f)},
                    base = {{0, 1, 0}, Turn({0.6f, -0.64f, 0.48f}, 0.4f)},
                    other = {{2, 0, 0}, Turn({-0.64f, 0.48f, 0.6f}, 0.5f), {2, 2, 2}};
    for (const float t : {0.3f, 1.f}) {
        TransInfo mixed = start, wanted = start, way = other;
        BoneMixer().Add(mixed, base, other, t);
        TransInfoAdd(way, base, -1, false);
        TransInfoAdd(wanted, way, t, true);
        EXPECT_NEAR(mixed.rotation.Dot(wanted.rotation), 1, 1e-6);
        EXPECT_EQ(mixed.position, wanted.position);
        EXPECT_EQ(mixed.scale, wanted.scale);
    }
}

TEST_F(AnimationGraph, MistakesRaiseExceptions) {
    EXPECT_EQ(Execute("animator.ActivateAnimationTree()"), "Exception: There is no animation tree.");
    Do("a = source('walk'); b = group('Blend', (a, 1)); play(group('Layer', (b, 1)))");
    const std::pair<const char *, const char *> cases[] = {
        {"animator.CreateNode('source')", "ValueError: Invalid node type: source"},
        {"animator.SetAnimationTree(None)", "TypeError: () argument 1 must be set to a IAnimationNode"},
        {"type(a)()", "TypeError: SourceNode() Cannot directly construct objects of this type"},
        {"a.SetExitTimeCallback(0.5, None)", "TypeError: Argument callable is not a python callable."},
        {"a.active = True", "TypeError: Sorry, the attribute active in SourceNode is read-only"},
        {"root.duration = 1", "TypeError: Sorry, the attribute duration in LayerNode is read-only"},
        {"a.timeScale = 'x'", "TypeError:  must be set to a float"},
        {"a.ignoreEvent = 'x'", "TypeError: ignoreEvent must be set to a bool"},
        {"a.clipName = 'fly'", "Exception: Invalid clip name: fly"},
        {"states[0].targetWeight = float('nan')", "ValueError: targetWeight cannot be smaller than zero."},
        {"states[0].SetBoneWeight('tail', 2)", "ValueError: Invalid bone name: tail"},
        {"states[0].SetBoneTreeWeight('arm', 2)", "ValueError: Bone weight must be in the range [0, 1]"},
        {"states[0].blendingMode = 2", "ValueError: Unknown blending mode."},
        {"b.AddChild(b)", "ValueError: An animation node cannot contain itself."},
        {"b.AddChild(root)", "ValueError: An animation node cannot contain itself."},
        {"deep = root\nfor i in range(61): deep = group('Blend', (deep, 1))\nb.AddChild(group('Blend', (a, 1)))",
         "ValueError: An animation tree cannot be more than 64 nodes deep."},
        {"deep = states = None; b.AddChild(group('Blend', (a, 1)))", ""},
        // The graph has 2^62 paths from its top to its bottom. The checks must not walk all of them.
        {"low = top = group('Blend')\nfor i in range(62): top = group('Blend', (top, 0), (top, 0))\n"
         "low.AddChild(a)\ngroup('Blend', (top, 0))",
         "ValueError: An animation tree cannot be more than 64 nodes deep."},
    };
    for (const auto &[code, error] : cases) EXPECT_EQ(Execute(code), error) << code;
    EXPECT_EQ(Evaluate("a.clipName, a.length, weakref.ref(a)() is a, type(root.AddChild(a)).__name__"),
              "('fly', 1.0, True, 'LayerNodeChildState')");
}

TEST_F(AnimationGraph, ExtremeNumbersKeepThePoseFinite) {
    Do("a, b = source('walk'), source('run'); mix = group('Blend', (a, 1), (b, 1)); mix.SynchronizeChildren()\n"
       "inner = states; play(group('Layer', (mix, 1), (b, 1))); states[1].blendingMode = 1");
    for (const std::string number : {"nan", "inf", "-inf", "3e38", "-3e38", "1e-44"})
        for (const std::string target :
             {"a.phase", "mix.phase", "states[1].additiveBasePhase", "mix.smoothWeightsDuration",
              "inner[0].targetWeight", "states[1].targetWeight", "mix.timeScale", "root.timeScale"}) {
            Execute(target + " = float('" + number + "')");
            EXPECT_TRUE(std::isfinite(ArmAfter(2))) << target << " = " << number;
        }
    Do("mix = inner = None");
}

} // namespace
} // namespace kivo::world
