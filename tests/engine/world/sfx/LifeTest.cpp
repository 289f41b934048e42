// How effects wait, play, loop, stop and move.

#include "engine/world/sfx/SfxFrame.h"
#include "engine/world/sfx/SfxKinds.h"
#include "tests/engine/world/sfx/SfxTest.h"
#include "tests/support/TrackFile.h"
#include "tests/support/heap/HeapCalls.h"

namespace kivo::tests {
namespace {

using namespace world;
using math3d::Vector3;
using testing::HasSubstr;

// Replaces the effect kind PhyExplode. The test sets how long it takes to die out.
struct SlowSfx final : SfxBase {
    SlowSfx() : SfxBase(SfxType::PhyExplode) {}
    bool CanFinish() const override { return mayFinish; }
    void OnStateChanged(SfxState old) override {
        calls += std::to_string(int(old)) + '>' + std::to_string(int(state_)) + ' ';
    }
    void UpdateForces() override { calls += "forces "; }
    void DetachTargets() override { calls += "detach "; }
    void ReleaseResources() override { calls += GetSpaceNode() ? "release " : "release-without-node "; }

    static inline bool mayFinish;
    static inline std::string calls;
};

class SfxLife : public SfxStage {
protected:
    SfxLife() {
        SlowSfx::mayFinish = false;
        SlowSfx::calls.clear();
        SetSfxCreator(SfxType::PhyExplode, NewSfx<SlowSfx>);
    }
    // Returns the states after each frame.
    std::string Watch(const ISfxBase &effect, int frames) {
        std::string states;
        for (int i = 0; i < frames; ++i) Step(), states += (i ? " " : "") + StatesOf(effect);
        return states;
    }

    const SfxElement slow = SfxRecord("PhyExplodeSfx", "lingerer", {{"FxLifeSpan", 0.2f}});
};

TEST_F(SfxLife, PartsWaitPlayAndEndByTheGroupTime) {
    SfxGroup &effect = Play({{}, {Dummy("a", 0, 0.2f, {}, {Dummy("inner", 0.3f, 0.1f)}), Dummy("b", 0.2f, 0.1f)}});
    EXPECT_FLOAT_EQ(effect.GetLifeSpan(), 0.4f);
    EXPECT_FLOAT_EQ(effect.GetSubSfx(0)->GetLifeSpan(), 0.4f);
    EXPECT_EQ(NodeOf(effect, "inner").GetParent(), &NodeOf(effect, "a"));
    EXPECT_STREQ(NodeOf(effect, "b").GetName().c_str(), "ChildSfx_1");
    EXPECT_EQ(StatesOf(effect), "0:000");
    const char *life = "1:100 1:101 1:113 2:333 3:333";
    EXPECT_EQ(Watch(effect, 5), life);
    EXPECT_FLOAT_EQ(effect.GetSubSfxByName("b")->GetCurTime(), 0.175f);

    effect.Restart();
    EXPECT_EQ(StatesOf(effect), "0:000");
    EXPECT_EQ(Watch(effect, 5), life);

    effect.Restart();
    effect.SetPlayRate(2);
    EXPECT_EQ(Watch(effect, 3), "1:101 2:333 3:333");

    scene->RemoveObject(&effect);
    effect.Restart();
    EXPECT_EQ(StatesOf(effect), "3:333");
    EXPECT_THAT(TakeWarnings(), HasSubstr("Sfx effect0.sfx is not in scene, can not restart!"));
    SafeReleaseWithChildren(effect);
}

TEST_F(SfxLife, TheRootCanHaveAStartTime) {
    EXPECT_EQ(Watch(Play({{{"FxStartTime", 0.2f}}, {Dummy("a", 0.2f, 0.2f)}}), 5), "0:0 1:1 1:1 2:3 3:3");
}

TEST_F(SfxLife, AllLoopsAreEqual) {
    SfxGroup &effect = Play({{{"Loop", true}}, {Dummy("early", 0, 0.2f), Dummy("late", 0.2f, 0.3f)}});
    EXPECT_EQ(Watch(effect, 4), "1:10 1:31 1:31 1:10");
    EXPECT_EQ(effect.GetCurTime(), 0.0001f);
    EXPECT_EQ(Watch(effect, 4), "1:10 1:31 1:31 1:10");
    effect.SetLoop(false);
    EXPECT_EQ(Watch(effect, 5), "1:10 1:31 1:31 2:33 3:33");
}

TEST_F(SfxLife, EndlessEffectsPlayUntilStopped) {
    SfxGroup &effect =
        Play({{{"EndLessPlay", true}}, {Dummy("a", 0, 0), Dummy("mortal", 0, 0.2f, {{"InheritEndLessPlay", false}})}});
    const SfxBase &endless = *SfxBase::Of(effect.GetSubSfx(0));
    EXPECT_EQ(endless.LifeFraction(), 0);
    effect.SetLoop(true);
    EXPECT_FALSE(effect.IsLoop());
    Step(100);
    EXPECT_EQ(StatesOf(effect), "1:13");
    EXPECT_EQ(endless.LifeFraction(), 1);
    effect.SetState(SfxState::Active);
    EXPECT_THAT(TakeWarnings(), HasSubstr("sfx SetState not support FX_STATE_INACTIVE or FX_STATE_ACTIVE"));
    EXPECT_EQ(StatesOf(effect), "2:23");
    EXPECT_EQ(Watch(effect, 2), "2:33 3:33");
}

TEST_F(SfxLife, NestedGroupsDoNotLoop) {
    for (const char *flag : {"Loop", "EndLessPlay"}) {
        SfxGroup &effect = Play({{}, {SfxRecord("FxGroup", "inner", {{"FxLifeSpan", 0.2f}, {flag, true}})}});
        effect.GetSubSfx(0)->SetLoop(true);
        EXPECT_EQ(Watch(effect, 3), "1:1 2:3 3:3");
    }
}

TEST_F(SfxLife, AGroupWaitsForItsParts) {
    SfxGroup &effect = Play({{}, {slow}});
    EXPECT_EQ(Watch(effect, 4), "1:1 2:2 2:2 2:2");
    SlowSfx::mayFinish = true;
    EXPECT_EQ(Watch(effect, 2), "2:3 3:3");
    effect.Shutdown();
    EXPECT_EQ(std::exchange(SlowSfx::calls, {}), "forces 0>1 1>2 2>3 ");

    SlowSfx::mayFinish = false;
    effect.Restart();
    Step(2);
    scene->RemoveObject(&effect);
    EXPECT_EQ(StatesOf(effect), "3:3");
    SafeReleaseWithChildren(effect);
    EXPECT_EQ(SfxBase::GetLiveCount(), 2) << "a frame may still draw it";
    world.ClearGarbage();
    EXPECT_EQ(SfxBase::GetLiveCount(), 0);
    EXPECT_EQ(SlowSfx::calls, "3>0 0>1 1>2 2>3 detach detach detach release ");
}

TEST_F(SfxLife, HiddenEffectsPause) {
    SfxGroup &effect = Play({{}, {Dummy("a", 0, 1)}});
    effect.SetVisible(false);
    Step(3);
    EXPECT_EQ(StatesOf(effect), "0:0");
    EXPECT_EQ(g_sfxFrame.updated, 0);
    effect.SetVisible(true);
    Step();
    EXPECT_EQ(effect.GetSubSfx(0)->GetCurTime(), kFrame);
    EXPECT_EQ(g_sfxFrame.updated, 2);
}

TEST_F(SfxLife, LevelAndChanceRemoveParts) {
    const SfxFile file = {
        {}, {Dummy("high", 0, 5, {{"RenderLevel", 4}}), Dummy("low", 0, 1), Dummy("no", 0, 9, {{"FxIgnore", true}})}};
    const SfxGroup &low = Play(file, {}, 2);
    EXPECT_EQ(std::tuple(low.GetSubSfxCount(), low.GetLifeSpan(), low.GetLevel()), std::tuple(1, 1, 2));
    EXPECT_EQ(Play(file).GetSubSfxCount(), 2);

    SfxGroup &chancy = Play({{{"DisplayPercent", 0.25f}}, {Dummy("a", 0, 1)}});
    int shown = 0;
    for (int i = 0; i < 400; ++i) chancy.Restart(), shown += StatesOf(chancy) == "0:0";
    EXPECT_NEAR(shown, 100, 30);
    EXPECT_EQ(StatesOf(Play({{{"DisplayPercent", 0.f}}, {Dummy("a", 0, 1)}})), "3:3");
}

TEST_F(SfxLife, ListsAllPartsWithControlEffectsLast) {
    SfxGroup &effect =
        Play({{{"Mode2d", true}},
              {SfxRecord("FxCamera", "shake", {}, {Dummy("under", 0, 1)}),
               SfxRecord("FxGroup", "nested", {{"RenderBias", 3}}, {Dummy("deep", 0, 1, {{"RenderBias", -2}})})}});
    std::string names;
    for (int i = 0; ISfxBase *child = effect.GetSubSfx(i); ++i) names += child->GetName().c_str() + std::string(" ");
    EXPECT_EQ(names, "under nested deep shake ");
    EXPECT_FALSE(effect.GetSubSfx(-1) || effect.GetSubSfxByName("Deep") || effect.GetSubSfx(3)->GetSpaceNode());
    EXPECT_EQ(effect.GetSubSfx(1)->GetSubSfxCount(), 0);
    EXPECT_EQ(NodeOf(effect, "under").GetParent(), effect.GetSpaceNode());

    ISfxBase &deep = *effect.GetSubSfxByName("deep");
    effect.SetAlphaPercent(0.5f);
    EXPECT_EQ(std::tuple(deep.GetAlphaPercent(), deep.Is2D(), deep.GetRenderLevel()), std::tuple(0.5f, true, -2));
    EXPECT_STREQ(deep.GetResName().c_str(), "effect0.sfx");
    effect.DisableSubSfxByType(SfxType::Dummy);
    EXPECT_EQ(StatesOf(effect), "0:3030");
}

TEST_F(SfxLife, DisabledPartsStayOff) {
    SfxGroup &effect = Play({{{"Loop", true}}, {Dummy("a", 0, 0.25f)}});
    Step();
    effect.DisableSubSfxByType(SfxType::Dummy);
    EXPECT_EQ(Watch(effect, 6), "1:3 1:3 1:3 1:3 1:3 1:3");
    effect.Restart();
    EXPECT_EQ(Watch(effect, 2), "1:1 1:1");
}

TEST_F(SfxLife, PartsMayLoseTheirNode) {
    SfxGroup &effect = Play({{}, {Dummy("a", 0, 1, {}, {slow}), Dummy("b", 0, 1)}});
    Step();
    NodeOf(effect, "a").Release();
    world.ClearGarbage();
    effect.Restart();
    EXPECT_EQ(Watch(effect, 1), "1:331");
    SafeReleaseWithChildren(effect);
    world.ClearGarbage();
    EXPECT_EQ(SlowSfx::calls, "forces 0>1 1>3 release-without-node ");
}

TEST_F(SfxLife, KeepsItsVelocityWhileTimeIsPaused) {
    SfxGroup &effect = Play({{{"EndLessPlay", true}}}, {100, 0, 0});
    Step();
    EXPECT_EQ(effect.GetVelocity(), Vector3()) << "coming into the scene is no movement";
    effect.GetSpaceNode()->SetPosition({101, 0, 0});
    Step();
    EXPECT_EQ(effect.GetVelocity(), (Vector3{8, 0, 0}));
    SetFrameTime(0);
    Step();
    EXPECT_EQ(effect.GetVelocity(), (Vector3{8, 0, 0}));
}

TEST_F(SfxLife, PartsCanMoveAlongAllTrackTypes) {
    rig.folder.Write("way.trk",
                     TrackFile{.times = {0, 4000}, .segments = {{.positions = {{0, 0, 0}, {0, 8, 0}}}}}.Bytes());
    const struct {
        SfxElement track;
        Vector3 start, later; // position of the node's point (0, 0, 1) at the start, and after half a second
    } cases[] = {
        {{"TrackFixPoint", {{"Forward", "1,0,0,0"}}}, {1, 0, 0}, {1, 0, 0}},
        {{"TrackLine", {{"EndPos", Xyz(4, 0, 0)}, {"TimeLen", 1.f}}}, {0, 0, 1}, {2, 0, 1}},
        {{"TrackCircle", {{"Radius", 3.f}, {"TimeLen", 1.f}}}, {-3, 0, 1}, {3, 0, -1}},
        {{"TrackRotate", {{"TimeLen", 2.f}}}, {0, 0, 1}, {1, 0, 0}},
        {{"TrackScale", {{"TimeLen", 1.f}, {"YZCopyFromX", true}}, {}, {SfxCurve("XScale", {{0, 1}, {1, 5}})}},
         {0, 0, 1},
         {0, 0, 3}},
        {{"TrackSampled", {{"TrackSampledName", "way.trk"}}}, {0, 0, 1}, {0, 4, 1}},
        {{"TrackSpline", {}, {}, {SfxKeys<std::vector<float>>("Trans", {{0, Xyz(0, 0, 0)}, {1, Xyz(6, 0, 0)}})}},
         {0, 0, 1},
         {3, 0, 1}},
    };
    const Vector3 offset = {10, 20, 30};
    for (const auto &[track, start, later] : cases) {
        SCOPED_TRACE(track.name);
        SfxGroup &effect = Play({{}, {WithTrack(Dummy("a", 0.25f, 5, {{"PosOffset", Xyz(10, 20, 30)}}), track)}}, {});
        const auto place = [&] { return NodeOf(effect, "a").GetWorldTransform().TransformPoint({0, 0, 1}) - offset; };
        Step(2);
        EXPECT_THAT(place(), IsNear(start));
        Step(5); // tracks apply a step in the following frame
        EXPECT_THAT(place(), IsNear(later));
        effect.Restart();
        EXPECT_THAT(place(), IsNear(start));
        effect.SetCurTime(0.75f);
        EXPECT_THAT(place(), IsNear(later));
        effect.Restart();
        effect.SetPlayRate(2);
        Step(4);
        EXPECT_THAT(place(), IsNear(later));
    }
    EXPECT_EQ(NodeOf(Play({{}, {Dummy("a", 0, 1, {{"PosOffset", Xyz(1, 1, 1)}})}}), "a").GetPosition(), Vector3());
}

TEST_F(SfxLife, FrozenPartsStayBehind) {
    SfxGroup &effect =
        Play({{}, {Dummy("stays", 0, 1, {{"InheritPrsOnce", true}}), Dummy("follows", 0, 1)}}, {1, 0, 0});
    effect.FreezeTransform(true);
    effect.GetSpaceNode()->SetPosition({5, 0, 0});
    EXPECT_EQ(NodeOf(effect, "stays").GetWorldPosition().x, 1);
    EXPECT_EQ(NodeOf(effect, "follows").GetWorldPosition().x, 5);
    effect.FreezeTransform(false);
    EXPECT_EQ(NodeOf(effect, "stays").GetWorldPosition().x, 5);

    Vector3 min, max;
    AABB box;
    box.SetMinMax({-1, -1, -1}, {1, 1, 1});
    NodeOf(effect, "follows").SetBounding(box, BoundsSpace::Local);
    ASSERT_TRUE(effect.GetWorldBounds(min, max, nullptr));
    EXPECT_THAT(min, IsNear({4, -1, -1}));
    EXPECT_THAT(max, IsNear({6, 1, 1}));
}

TEST_F(SfxLife, ASteadyFrameAllocatesNothing) {
    Play({{{"Loop", true}},
          {WithTrack(Dummy("a", 0.2f, 0.4f), {"TrackRotate", {{"TimeLen", 1.f}}}), SfxRecord("FxCamera", "shake"),
           SfxRecord("LensFlare", "flare", {{"FxLifeSpan", 1.f}})}});
    Step(20);
    const size_t before = heapCalls;
    Step(20);
    EXPECT_EQ(heapCalls, before);
}

} // namespace
} // namespace kivo::tests
