#include "engine/world/anim/graph/IAnimationNode.h"
#include "tests/support/heap/HeapCalls.h"
#include "tests/support/world/AnimFixture.h"

#include <random>

namespace kivo::tests {
namespace {

using namespace world;

class Player : public AnimTest {
protected:
    static constexpr AnimIndex kWalk = 0, kRun = 1, kWave = 2, kHit = 3;

    void SetUp() override { Use(file); }
    float Time(AnimIndex anim = kNoAnim) const { return player.FindState(anim)->GetTime(); }
    bool PlayAll(const std::vector<AnimPlayRequest> &requests) { return player.PlayRequests(requests, {0}); }

    AnimFile file = {{
        {"walk", {0, 1000}, {Slide("hip", {}, {10}), Stay("arm", {1}), Stay("leg", {0, -1})}},
        {"run", {0, 500}, {Stay("hip", {0, 20}), Stay("arm", {3})}},
        {"wave", {0, 300}, {Stay("hip", {99}), Stay("spine", {0, 5}), Stay("arm", {7})}, false, "Spine"},
        {"hit", {0, 1000}, {Slide("hip", {}, {0, 0, 10})}, false},
    }};
};

TEST(Slerper, MatchesTheExactFormula) {
    std::mt19937 random(1);
    std::uniform_real_distribution<float> any(-1, 1);
    for (int i = 0; i < 2000; ++i) {
        const auto turn = [&](float most) {
            return Turn(math3d::Vector3{any(random), any(random), any(random)}.Normalized(), any(random) * most);
        };
        const math3d::Quaternion from = turn(6), to = UnitProduct(from, turn(i % 2 ? 1 : 7));
        const float t = std::abs(any(random));
        math3d::Quaternion expected;
        expected.Slerp(from, to, t, true);
        const math3d::Quaternion fast = Slerper(t)(from, to);
        ASSERT_THAT((math3d::Vector3{fast.x, fast.y, fast.w}), IsNear({expected.x, expected.y, expected.w}, 2e-5f));
    }
}

TEST_F(Player, PlaysLoopsSeeksAndStops) {
    EXPECT_THAT(Place(kArm), IsNear({1, 1, 0}));
    EXPECT_FALSE(player.PlayAnimation(kNoAnim) || player.PlayAnimation(4));
    Play("walk");
    EXPECT_EQ(Frames(13), "start end start ");
    EXPECT_THAT(Place(kArm), IsNear({4, 1, 0}));
    EXPECT_THAT(player.GetSkinMatrices()[kArm].GetRow(3), IsNear({3, 0, 0}));
    Play("walk", {.startTime = -1});
    EXPECT_EQ(Time(), 300);
    player.SetTime(1750);
    player.Stop();
    Frames(3);
    EXPECT_THAT(Place(kHip), IsNear({7.5f, 0, 0}));
    EXPECT_THAT(player.GetBoneMatrixAt(kArm, 200).GetRow(3), IsNear({3, 1, 0}));
    EXPECT_EQ(Time(), 750);
}

TEST_F(Player, ReportsEachEventOncePerCycle) {
    Use(file.AddEvents("hit", {{"blow", 300}}).AddEvents("walk", {{"left", 0}, {"right", 950}}));
    Play("hit");
    EXPECT_EQ(Frames(15), "blow ");
    Play("walk");
    EXPECT_EQ(Frames(20), "left right left right ");
    Play("walk", {.rate = -1});
    EXPECT_FALSE(player.GetCurrentState().IsAtEnd());
    EXPECT_EQ(Frames(3), "right ");
    EXPECT_THAT(Local(kHip), IsNear({7, 0, 0}));
    EXPECT_EQ(Frames(16), "left right ");
}

TEST_F(Player, ReportsTheEndOnceWithFramesOfAnyLength) {
    for (const bool isToldToGoOn : {false, true}) {
        Play("walk");
        int ends = 0;
        for (const float length : {450.f, 450.f, 20.f, 60.f, 30.f, 490.f, 10.f, 10.f, 490.f, 100.f}) {
            FrameTimeControl::Instance().SetFixedFrameTime(length);
            Frames();
            if (isToldToGoOn) Play("walk", {.startTime = -1}); // before the end has been reported
            ends += player.IsEndPending();
        }
        EXPECT_EQ(ends, 2) << isToldToGoOn;
    }
}

// An animation with a single key, and one that starts at its end. Scripts wait for the end of both.
TEST_F(Player, ReportsTheEndOfStaticPoses) {
    file.clips.push_back({"sit", {0}, {Stay("hip", {0, -1})}});
    Use(file);
    constexpr AnimIndex kSit = 4;
    const AnimPlayRequest sit = {.anim = kSit}, lie = {.anim = kHit, .loop = false, .startTime = 5000},
                          wave = {.anim = kWave, .priority = 1};
    const std::function<void()> plays[] = {
        [&] { Play("sit"); },
        [&] {
            PlayAll({sit, wave});
        },
        [&] {
            PlayAll({sit, {.anim = kWave, .priority = 1, .loop = false}});
        },
        [&] {
            Play("sit", {{400, TransitType::Cross}});
        },
        [&] { Play("sit", {.startTime = -1}); }, // continues the pose, which is still fading in
        [&] {
            PlayAll({lie, wave});
        },
        [&] { Play("hit", {.startTime = 5000}); },
        [&] { Play("hit", {.startTime = 5000}); },
    };
    for (const auto &play : plays) {
        play();
        EXPECT_TRUE(player.IsEndPending()) << &play - plays;
        player.AcknowledgeEnd();
        Frames(2);
        EXPECT_FALSE(player.IsEndPending()) << &play - plays;
    }
}

TEST_F(Player, EachPlayHasItsOwnDirection) {
    Use(file.AddSegment("middle", "walk", 200, 600));
    for (const float rate : {1.f, -1.f}) {
        Play("hit", {.rate = -rate});
        PlayAll({{.anim = kWalk, .startTime = 500, .speedRate = rate}, {.anim = kWave, .priority = 1, .startTime = 0}});
        Frames();
        EXPECT_EQ(Time(kWalk), 500 + 100 * rate);
        EXPECT_EQ(Time(kWave), 100);
        Play("hit", {.rate = -rate});
        player.PlaySegment("middle", {}, rate);
        Frames();
        EXPECT_EQ(Time(), 400 - 100 * rate);
    }
}

TEST_F(Player, FinishedAnimationsShowTheirLastPose) {
    Play("walk");
    Play("hit", {{500, TransitType::Cross}, 5000});
    EXPECT_EQ(Frames(2), "end ");
    EXPECT_THAT(Local(kHip), IsNear({0, 0, 10}));
    Play("hit");
    Frames();
    for (int i = 0; i < 20; ++i) player.Update(false, placement);
    Frames();
    EXPECT_THAT(Local(kHip), IsNear({0, 0, 10}));
}

TEST_F(Player, Transitions) {
    Use(file.AddTransit("walk", "run", 3, 400));
    // The transition starts at 200 ms of "walk". The values are those after three frames of "run".
    const std::pair<AnimTransit, math3d::Vector3> cases[] = {
        {{}, {1.25f, 15}},
        {{800}, {3.125f, 7.5f}},
        {{-1, TransitType::Immediate}, {0.5f, 15}},
        {{-1, TransitType::Morph}, {1.25f, 15}},
        {{-1, TransitType(9)}, {1.25f, 15}},
        {{400, TransitType::None}, {0, 20}},
        {{0, TransitType::Cross}, {0, 20}},
    };
    for (const auto &[transit, expected] : cases) {
        Play("walk");
        Frames(2);
        Play("run", {transit});
        Frames(3);
        EXPECT_THAT(Local(kHip), IsNear(expected)) << transit.time << ' ' << int(transit.type);
    }
    Play("walk", {{400, TransitType::Cross}});
    Frames();
    Play("run");
    EXPECT_EQ(player.GetRunningTransition().type, TransitType::Immediate) << "the last one had not ended";
    Frames(5);
    Play("walk");
    EXPECT_EQ(player.GetRunningTransition().time, 0) << "the file has no entry for this pair";
    Play("run", {{0, TransitType::None}});
    Play("walk", {{400}});
    EXPECT_EQ(player.GetRunningTransition().time, 400) << "the call has a time";
    Frames(5);
    for (int frame = 0; frame < 5; ++frame) {
        Play("run", {{400}, -1});
        Frames();
    }
    EXPECT_THAT(Local(kHip), IsNear({0, 20})) << "the same call in each frame";
    Play("walk", {{400}});
    Play("walk", {{100}, -1});
    EXPECT_EQ(player.GetRunningTransition().time, 100) << "the second call is in more of a hurry";
}

TEST_F(Player, SynchronizedTransitionsAlignTheirTriggers) {
    Use(AnimFile{{{"walk", {0, 500, 1000}}, {"run", {0, 100, 400, 600}}}}
            .AddEvents("walk", {}, {{"left", 0}, {"right", 1}})
            .AddEvents("run", {}, {{"RIGHT", 1}, {"Left", 2}}));
    Play("walk");
    Frames(2);
    Play("run", {{1000, TransitType::Morph}});
    EXPECT_EQ(player.GetRunningTransition().type, TransitType::Morph);
    EXPECT_NEAR(Time(), 520, 0.01); // 40 % of the way from one time to the other
}

TEST_F(Player, MultipliesRates) {
    player.SetAnimRate(2);
    player.SetAnimRate(-1);
    FrameTimeControl::Instance().SetFixedFrameTime(5000);
    Play("walk", {.rate = 1.5f});
    FrameTimeControl::Instance().SetFixedFrameTime(100);
    Frames();
    EXPECT_EQ(Time(), 300);
    player.SetAnimRate(0.5f, kWalk);
    Frames();
    EXPECT_EQ(Time(), 400);
    player.SetAnimRate(25);
    EXPECT_EQ(player.GetAnimRate(), 20);
    EXPECT_TRUE(log.Has(".gis : walk] exceed the limit of 20.0"));
}

TEST_F(Player, ASegmentPlaysOnceAtItsRate) {
    Use(file.AddSegment("middle", "walk", 200, 600, 0.5f).AddSegment("lost", "none", 0, 1));
    EXPECT_FALSE(player.PlaySegment("lost") || player.PlaySegment("other"));
    EXPECT_TRUE(player.PlaySegment("middle"));
    Frames(2);
    EXPECT_EQ(Time(), 300);
    EXPECT_EQ(Frames(20), "");
    EXPECT_EQ(Time(), 600);
}

TEST_F(Player, SegmentsFadeInFromAGroup) {
    Use(file.AddSegment("step", "walk", 200, 300));
    const AnimTransit transit = {400, TransitType::Cross};
    const auto armInEachFrame = [&] {
        std::vector<float> places;
        EXPECT_TRUE(player.PlaySegment("step", transit));
        for (int frame = 0; frame < 6; ++frame) Frames(), places.push_back(Local(kArm).x);
        return places;
    };
    PlayAll({{.anim = kHit, .loop = false}, {.anim = kWave, .priority = 1, .loop = false}});
    Frames(2);
    player.SetTime(950);
    Frames();
    EXPECT_THAT(armInEachFrame(), testing::Pointwise(testing::FloatNear(1e-4f), {5.5f, 4.f, 2.5f, 1.f, 1.f, 1.f}));
    PlayAll({{.anim = kWalk}, {.anim = kWave, .priority = 1}});
    Frames();
    EXPECT_THAT(armInEachFrame(), testing::Each(testing::FloatNear(7, 1e-4f))) << "the wave goes on";
}

TEST_F(Player, GroupsBlendByWeightAndPriority) {
    const std::pair<std::vector<AnimPlayRequest>, float> armByGroup[] = {
        {{{.anim = kWalk, .weight = 1}, {.anim = kRun, .weight = 3}}, 2.5f},
        {{{.anim = kWalk, .weight = 0}, {.anim = kRun, .weight = NAN}}, 2},
        {{{.anim = kWalk, .weight = 1}, {.anim = kRun, .weight = 0}}, 1},
        {{{.anim = kWalk}, {.anim = kRun, .priority = 1, .weight = 0.1f}}, 3},
        {{{.anim = kWave, .priority = 1, .weight = 0.5f}, {.anim = kWalk}, {.anim = 77}}, 7},
        {{{.anim = kWave, .priority = 1, .weight = 0}, {.anim = kWalk}}, 1},
    };
    for (const auto &[requests, arm] : armByGroup) {
        ASSERT_TRUE(PlayAll(requests));
        Frames();
        EXPECT_THAT(Local(kArm), IsNear({arm, 0, 0}));
    }
    EXPECT_FALSE(PlayAll({}) || PlayAll({{.anim = 77}}));
    PlayAll({{.anim = kWalk, .weight = 9}, {.anim = kRun, .isMain = true}});
    EXPECT_EQ(player.GetCurrentAnim(), kRun);
}

TEST_F(Player, APartialLayerAffectsOnlyItsBranch) {
    Play("walk");
    Frames(2);
    PlayAll({{.anim = kWalk}, {.anim = kWave, .priority = 1, .loop = false}});
    EXPECT_EQ(Frames(3), "start end ");
    EXPECT_THAT(Local(kHip), IsNear({5, 0, 0})) << "the walk has gone on";
    Frames();
    EXPECT_THAT(Local(kArm), IsNear({5.2f, 0, 0}));
    Frames(3);
    EXPECT_FALSE(player.FindState(kWave));
    EXPECT_THAT(Local(kArm), IsNear({1, 0, 0}));
}

TEST_F(Player, APartialLayerFadesOverAStaticPose) {
    PlayAll({{.anim = kWalk, .loop = false, .startTime = 5000}, {.anim = kWave, .priority = 1, .loop = false}});
    Frames(2);
    EXPECT_THAT(Local(kArm), IsNear({7, 0, 0}));
    Frames(6);
    EXPECT_THAT(Local(kArm), IsNear({1, 0, 0}));
    EXPECT_THAT(Local(kHip), IsNear({10, 0, 0}));
}

TEST_F(Player, MembersOfAGroupCanSeekSeparately) {
    PlayAll({{.anim = kWalk}, {.anim = kHit}});
    player.SetTime(600, kHit);
    EXPECT_THAT(Place(kHip), IsNear({0, 0, 3})) << "at once";
    player.SetTime(300, kWalk);
    EXPECT_EQ(std::pair(Time(kWalk), Time(kHit)), std::pair(300.f, 600.f));
    player.SetTime(400, kRun);
    EXPECT_EQ(std::pair(Time(kWalk), Time(kHit)), std::pair(400.f, 600.f)) << "which does not play";
}

TEST_F(Player, ALayerAffectsOnlyTheChannelsOfItsMask) {
    file.clips[kRun].channelMask = TransChannel::kScale;
    file.clips[kRun].tracks[1].keys.scales = {{4, 4, 4}};
    Use(file);
    PlayAll({{.anim = kWalk}, {.anim = kRun, .priority = 1}});
    Frames();
    EXPECT_THAT(Local(kArm), IsNear({1, 0, 0}));
    EXPECT_THAT(player.GetBonePrs(kArm)->scale, IsNear({4, 4, 4}));
}

TEST_F(Player, SynchronizedMembersEndTheirCyclesTogether) {
    for (int round = 0; round < 2; ++round) {
        PlayAll({{.anim = kWalk, .startTime = 0, .speedRate = 2}, {.anim = kRun, .startTime = 0, .syncTo = 0}});
        Frames(3);
        EXPECT_EQ(std::pair(Time(kWalk), Time(kRun)), std::pair(600.f, 300.f));
    }
    EXPECT_TRUE(PlayAll({{.anim = kWalk, .syncTo = 1}, {.anim = kRun, .syncTo = 0}}));
}

TEST_F(Player, AdditiveGroups) {
    const XmlAttributes walk = {{"Name", "walk"}}, run = {{"Name", "run"}};
    Use(file.AddGroup("lean", {walk, run}, 1)
            .AddGroup("lean back", {run, walk}, 1)
            .AddGroup("three", {walk, run, run}, 1)
            .AddGroup("empty", {}));
    Play("walk");
    Frames(2);
    EXPECT_TRUE(player.PlayGroup("lean"));
    EXPECT_FALSE(player.PlayGroup("lean"));
    Frames(2);
    EXPECT_THAT(Local(kHip), IsNear({4, 20, 0}));
    EXPECT_THAT(Local(kLeg), IsNear({0, -1, 0}));
    EXPECT_TRUE(player.PlayGroup("lean back"));
    EXPECT_TRUE(player.PlayGroup("lean"));
    player.FindAnimGroup("lean")->addAnimType = -1;
    player.PlayGroup("lean");
    Frames();
    EXPECT_THAT(Local(kArm), IsNear({-1, 0, 0}));
    EXPECT_FALSE(player.PlayGroup("three") || player.PlayGroup("empty"));
    EXPECT_TRUE(log.Has("Animation Add Must Have Group Size 2!") && log.Has("Failed to play animation group empty!"));
}

TEST_F(Player, LibrariesAreRetargetedToTheSkeleton) {
    joints[kHip].offset = {0, 2, 0};
    const AnimFile library = {.clips = {{"bow",
                                         {0, 1000},
                                         {Stay("hip", {3, 5}), Stay("spine", {0, 12}), Stay("arm", {30}),
                                          Stay("neck", {0, 0, 6}), Stay("leg", {50})}}},
                              .skeleton = {{"hip", {0, 10}}, {"spine", {0, 10}}, {"arm", {30}}, {"neck", {0, 0, 2}}}};
    Use(file, library, {.disabledBones = {kLeg}, .remap = {{kArm, 3}}});
    Play("bow");
    Frames();
    EXPECT_EQ(player.GetEvents()[0].anim, 4);
    EXPECT_THAT(Local(kHip), IsNear({3, 1, 0}));
    EXPECT_THAT(Local(kSpine), IsNear({0, 3, 0}));
    EXPECT_THAT(Local(kArm), IsNear({1, 0, 4}));
    EXPECT_THAT(Local(kLeg), IsNear({0, -1, 0}));
}

TEST_F(Player, BonesCanBeOverriddenDisconnectedAndLocked) {
    Play("walk");
    Frames();
    const math3d::Vector3 up = {0, 5, 0};
    player.SetBonePrs(kSpine, 0.5f, &up, nullptr, nullptr);
    EXPECT_THAT(Place(kArm), IsNear({2, 3, 0}));
    Frames();
    EXPECT_THAT(Place(kArm), IsNear({3, 1, 0}));

    player.SetBoneDisconnected(kSpine, true);
    Frames();
    EXPECT_THAT(Place(kArm), IsNear({3, 1, 0}));
    EXPECT_THAT(Place(kLeg), IsNear({3, -1, 0}));
    player.SetBoneDisconnected(kSpine, false);
    player.LockBone(kHip, SkeletalAnim::kLockX);
    Frames();
    EXPECT_THAT(Place(kArm), IsNear({1, 1, 0}));

    math3d::Vector3 center, half;
    player.GetBounds(center, half);
    EXPECT_THAT(half, IsNear({0.6f, 1.1f, 0.1f}));
}

// Scripts that aim a character rotate a bone in each frame, starting from the animated rotation. This must also work
// while the animation holds its last pose.
TEST_F(Player, ManualRotationsStayUntilTheNextUpdate) {
    const std::function<void()> holds[] = {
        [&] { Play("hit"), Frames(11); },
        [&] {
            player.SetAnimationTree(player.CreateNode("Source"));
            Frames();
            player.DeactivateAnimationTree();
        },
        [&] { // ragdolls do the same
            math3d::Matrix transform;
            transform.MakeTranslation(4, 0, 0);
            player.SetKeepDisconnectedChildren(true);
            player.SetBoneDisconnected(kArm, true);
            player.SetBoneMatrix(kArm, transform);
            player.ComposeConnectedBones();
            player.SetBoneDisconnected(kArm, false);
            player.SetKeepDisconnectedChildren(false);
            player.KeepPlacedPose();
        },
    };
    math3d::Matrix away;
    away.MakeTranslation(7, 7, 7);
    for (const auto &hold : holds) {
        hold();
        player.SetBoneMatrix(kLeg, away);
        EXPECT_THAT(Local(kLeg), IsNear({0, -1, 0}));
        const math3d::Vector3 held = Local(kArm), raised = held + math3d::Vector3{0, 5, 0}, low = {0, -9, 0};
        for (int frame = 0; frame < 3; ++frame) {
            EXPECT_THAT(Local(kArm), IsNear(held));
            player.SetBonePrs(kArm, 1, &raised, nullptr, nullptr);
            EXPECT_THAT(Local(kArm), IsNear(raised));
            player.Update(false, placement);
        }
        player.SetBonePrs(kSpine, 1, &low, nullptr, nullptr);
        EXPECT_THAT(Place(kArm), IsNear(Local(kHip) + low + raised)) << "still raised";
    }
}

// The same happens when the second half of a split screen is drawn.
TEST_F(Player, ManualChangesStayInAllViews) {
    for (const bool isOfGraph : {false, true}) {
        Play("walk");
        if (isOfGraph) player.SetAnimationTree(player.CreateNode("Source"));
        Frames();
        for (int frame = 0; frame < 3; ++frame) player.Update(false, placement);
        const math3d::Vector3 raised = {1, 5, 0};
        math3d::Matrix away;
        away.MakeTranslation(7, 7, 7);
        player.SetBonePrs(kArm, 1, &raised, nullptr, nullptr);
        player.SetBoneMatrix(kLeg, away);
        EXPECT_TRUE(player.RefreshPose());
        const math3d::Vector3 hip = Place(kHip);
        EXPECT_THAT(hip, IsNear({isOfGraph ? 0.f : 4.f, 0, 0}));
        EXPECT_THAT(Place(kArm), IsNear(hip + math3d::Vector3{0, 1, 0} + raised));
        EXPECT_THAT(Place(kLeg), IsNear({7, 7, 7}));
        player.Update(true, placement);
        EXPECT_THAT(Place(kLeg), IsNear(Place(kHip) + math3d::Vector3{0, -1, 0})) << "until the next update";
    }
}

TEST_F(Player, AMergedSkeletonKeepsItsBoneStates) {
    Play("walk");
    Frames(2);
    player.SetBoneDisconnected(kLeg, true);
    Skeleton merged = MakeSkeleton({{"tail", 1, {0, 0, -1}}, {"hip"}});
    ASSERT_TRUE(Rig::Merge(merged, MakeSkeleton(joints)));
    player.SetRig(std::make_shared<Rig>(merged, player.GetRig().GetSets()));
    Frames();
    EXPECT_THAT(Place(0), IsNear({3, 0, -1}));
    EXPECT_TRUE(player.IsBoneDisconnected(player.GetRig().FindBone("LEG")));

    std::vector<Joint> many;
    while (many.size() < 251) many.push_back({std::to_string(many.size())});
    EXPECT_FALSE(Rig::Merge(merged, MakeSkeleton(many)));
}

TEST_F(Player, InverseKinematicsReachesItsTargetWithinLimits) {
    joints = {{"shoulder"}, {"elbow", 0, {100}}};
    const auto reach = [&](float limit, const math3d::Vector3 &target, int passes = 20,
                           std::optional<float> nearEnough = {}) {
        Use({{{"rest", {0, 1000}, {Stay("shoulder", {}), Stay("elbow", {100})}}}});
        Play("rest");
        std::vector<IKBone> chain(2);
        chain[1].boneIndex = 1;
        if (limit > 0)
            for (IKBone &joint : chain) joint.minAngles = {0, -limit, 0}, joint.maxAngles = {0, limit, 0};
        player.SetIk(chain, {100}, passes, nearEnough);
        player.SetIkTarget(target);
        Frames();
        math3d::Vector3 tip = {100};
        return math3d::TransformPointAffine(tip, player.GetBoneMatrices()[1]);
    };
    EXPECT_THAT(reach(170, {100, 0, 100}), IsNear({100, 0, 100}, 0.1f));
    EXPECT_THAT(reach(30, {0, 0, 200}), IsNear({136.6f, 0, 136.6f}, 0.1f));
    EXPECT_THAT(reach(0, {0, 0, 200}), IsNear({200, 0, 0}, 0.1f));

    const math3d::Vector3 beside = {199.8f, 0, 8.7f}, folded = {-50, 0, 100};
    EXPECT_THAT(reach(170, beside), IsNear(beside, 0.2f));
    EXPECT_THAT(reach(170, beside, 20, 10.f), IsNear({200, 0, 0})) << "near enough";
    EXPECT_THAT(reach(170, folded), IsNear(folded, 0.2f));
    EXPECT_THAT(reach(170, folded, 1), testing::Not(IsNear(folded, 10)));
    EXPECT_THAT(reach(170, {900, 0, 0}), IsNear({200, 0, 0})) << "no axis to turn about";
}

TEST_F(Player, InverseKinematicsReleasesBonesWhenStopped) {
    joints = {{"shoulder"}, {"elbow", 0, {100}}};
    IKBone shoulder;
    shoulder.minAngles = {0, -170, 0}, shoulder.maxAngles = {0, 170, 0};
    const math3d::Vector3 rest = {100, 0, 0}, aside = {0, 0, 100};
    for (const char *moved : {"shoulder", "elbow"})
        for (const bool stands : {false, true}) {
            SCOPED_TRACE(testing::Message() << moved << (stands ? " has been moved" : " is moved"));
            Use({{{"rest", {0, 1000}, {Stay(moved, moved == joints[1].name ? rest : math3d::Vector3{})}}}});
            Play("rest");
            Frames();
            if (stands) player.Stop();
            player.SetIk({&shoulder, 1}, rest, 20, {});
            player.SetIkTarget(aside);
            Frames(2);
            EXPECT_THAT(Place(1), IsNear(aside, 0.1f));
            player.SetIk({&shoulder, 1}, rest, 20, 300.f);
            Frames(2);
            EXPECT_THAT(Place(1), IsNear(rest, 0.1f)) << "near enough without a turn";
            player.SetIk({&shoulder, 1}, rest, 20, {});
            Frames(2);
            player.StopIk();
            Frames(2);
            EXPECT_THAT(Place(1), IsNear(rest, 0.1f));
        }
}

TEST_F(Player, LaterChangesDoNotAffectTheCurrentFrame) {
    const auto play = [&] {
        Play("run");
        Frames(3);
    };
    play();
    const std::span matrices = player.GetBoneMatrices();
    const std::vector expected(matrices.begin(), matrices.end());
    const math3d::Vector3 away = {9, 9, 9};
    const std::function<void()> changes[] = {
        [&] { EXPECT_EQ(player.GetBoneMatrix(kArm), expected[kArm]); },
        [&] { player.SetBonePrs(kLeg, 1, &away, nullptr, nullptr); },
        [&] { player.SetBoneMatrix(kLeg, placement); },
        [&] { player.SetBoneName(kArm, "wing"); },
        [&] { player.LockBone(kArm, SkeletalAnim::kLockX); },
        [&] { player.SetBoneDisconnected(kSpine, true); },
    };
    for (size_t i = 0; i < std::size(changes); ++i) {
        play();
        changes[i]();
        for (const uint8_t bone : {kHip, kSpine, kArm}) EXPECT_EQ(player.GetBoneMatrices()[bone], expected[bone]) << i;
        if (i >= 3) Use(file); // restores the state before the change
    }
}

TEST_F(Player, DynamicBonesHangAndSwing) {
    const auto direction = [&] { return player.GetBoneMatrices()[kArm].GetRow(0); };
    player.SetDynamicBone(kArm, {.damping = 0.1f, .planeStiffness = 0, .distanceStiffness = 5, .tipStiffness = -1});
    Play("run");
    Frames(300);
    EXPECT_THAT(direction(), IsNear({0, -1, 0}, 0.02f));
    placement.m[3][2] = 0.5f;
    Frames();
    EXPECT_LT(direction().z, -0.3f) << "it stays behind";
    placement.m[3][2] = NAN;
    Frames();
    placement.m[3][2] = 0;
    Frames(300);
    EXPECT_THAT(direction(), IsNear({0, -1, 0}, 0.02f));
}

TEST(DynamicBone, DoesNotMoveWithoutTime) {
    const math3d::Matrix one = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
    DynamicBone bone({});
    const math3d::Matrix sagging = bone.Update(one, one, nullptr, 0.1f);
    EXPECT_LT(sagging.m[0][1], 0);
    EXPECT_EQ(bone.Update(one, one, nullptr, 0), sagging);
}

// A braid with two bones that sticks out from a head.
class Braid : public testing::Test {
protected:
    // Returns the position of the braid's end, relative to the head.
    math3d::Vector3 Step(float seconds = kFrame) {
        const math3d::Matrix above = upper.Update(joint, head, nullptr, seconds);
        return Product(lower.Update(joint, head, &upper, seconds), above).GetRow(0);
    }
    static constexpr float kFrame = 1 / 60.f;
    const math3d::Matrix joint = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0.3f, 0, 0, 1}}};
    const DynamicBoneParams params = {.damping = 0.1f, .tipStiffness = 0.05f, .restLength = 0.3f};
    DynamicBone upper{params}, lower{params};
    math3d::Matrix head = math3d::kIdentity;
};

TEST_F(Braid, FollowsATeleport) {
    for (int i = 0; i < 300; ++i) Step();
    const math3d::Vector3 hanging = Step();
    head.SetRow(3, {20, 0, 5});
    EXPECT_THAT(Step(), IsNear(hanging, 0.03f));
    for (const int row : {0, 2}) head.SetRow(row, -head.GetRow(row));
    EXPECT_THAT(Step(), IsNear(hanging, 0.03f)) << "he turns about";
    for (int i = 0; i < 60; ++i) EXPECT_THAT(Step(), IsNear(hanging, 0.03f)) << i;
}

TEST_F(Braid, SwingsAsFastAtAnyFrameRate) {
    for (const float rate : {20, 30, 60, 144, 240}) {
        upper = lower = DynamicBone{params};
        for (float i = 0; i < 5 * rate; ++i) Step(1 / rate);
        const float hanging = Step(1 / rate).z;
        head.m[3][2] += 0.5f;
        float frames = 0, before = 0, now = 0; // the last two distances from there
        for (; now <= 0; ++frames) before = std::exchange(now, Step(1 / rate).z - hanging);
        EXPECT_NEAR((frames - now / (now - before)) / rate, 0.14f, 0.02f) << rate;
    }
}

TEST_F(Braid, TrailsSteadilyAtAnyFrameRate) {
    std::optional<math3d::Vector3> trailing;
    for (const float rate : {60, 20, 24, 30, 40, 144}) {
        upper = lower = DynamicBone{params};
        for (int i = 0; i < int(5 * rate); ++i) {
            const float seconds = (i % 2 ? 1.02f : 0.98f) / rate;
            head.m[3][2] += 4 * seconds;
            const math3d::Vector3 end = Step(seconds);
            if (i < int(4 * rate)) continue;
            if (!trailing) trailing = end;
            ASSERT_THAT(end, IsNear(*trailing, 0.015f)) << rate;
        }
    }
}

TEST_F(Braid, TrailsBehindAFastCharacter) {
    for (int i = 0; i < 300; ++i) Step();
    const math3d::Vector3 hanging = Step();
    float speed = 0; // meters per second
    const auto ride = [&] {
        head.m[3][2] += speed * kFrame;
        return Step().z;
    };
    for (; speed < 120; speed += 1) ride();
    EXPECT_LT(ride(), hanging.z - 0.2f);
    head.m[3][0] += 20;
    for (int i = 0; i < 3; ++i) EXPECT_LT(ride(), hanging.z - 0.2f) << "he is put elsewhere as he rides";
}

TEST_F(Player, ASteadyFrameAllocatesNothing) {
    Play("hit");
    player.PlayRequests(std::vector<AnimPlayRequest>{{.anim = kWalk}, {.anim = kRun}}, {60000, TransitType::Cross});
    Frames(30);
    const size_t before = heapCalls;
    for (int i = 0; i < 30; ++i) player.Update(true, placement), player.GetSkinMatrices();
    EXPECT_EQ(heapCalls, before);
}

} // namespace
} // namespace kivo::tests
