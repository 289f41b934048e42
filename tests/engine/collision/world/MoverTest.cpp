#include "engine/framework/Clock.h"
#include "engine/scriptmodules/MathValues.h"
#include "engine/world/anim/graph/SourceNode.h"
#include "engine/world/script/WorldModule.h"
#include "tests/engine/collision/world/PhysicsStage.h"
#include "tests/support/Script.h"

namespace kivo::tests {
namespace {

using namespace world;

const bool kUsesScripts = UseInterpreter([] {
    python::CreateMath3dModule();
    CreateWorldModule();
});

// The character has a body on its root bone, but none on its hand and finger.
class Movers : public PhysicsStage {
protected:
    using Take = void (*)(ModelSkeletal &);

    Movers() {
        const auto clip = [](const char *name, float reach) {
            return Clip{name, {0, 400}, {{"hand", {.positions = {{4, 0, 0}, {reach, 0, 0}}}}}};
        };
        anims.clips = {clip("walk", 10), clip("wave", 6), clip("hit", 8)};
        anims.version = 0x40005;
        anims.clips[0].pivotTrack = TrackFile{.times = {0, 400}, .segments = {{.positions = {{}, {0, 0, 3}}}}};
        anims.clips[2].loop = false;
        anims.AddEvents("walk", {{"step", 200}}).AddEvents("wave", {{"swish", 100}, {"swish", 300}});
        file.physics.AddBody("root", "Sphere", {1, 0, 0});
    }

    static void Walk(ModelSkeletal &hero) { hero.PlayAnimation(0, {{0, TransitType::None}}); }
    static void Hit(ModelSkeletal &hero) { hero.PlayAnimation(2, {{0, TransitType::None}}); }
    static void Wave(ModelSkeletal &hero) {
        Animator &animator = hero.GetAnimPlayer();
        Animator::NodeRef node = animator.CreateNode("Source");
        auto &source = static_cast<SourceNode &>(*node.Get());
        source.clipName = "wave";
        source.BindClip();
        animator.SetAnimationTree(std::move(node));
    }
    static void Fall(ModelSkeletal &hero) { hero.SetPhysicsEnable(true); }

    // Returns how far the character's node moves in `frames` frames.
    Vector3 Go(const ModelSkeletal &hero, int frames) {
        const Vector3 start = hero.GetSpaceNode()->GetWorldPosition();
        Run(frames);
        return hero.GetSpaceNode()->GetWorldPosition() - start;
    }

    // Runs half a second. Returns the distance from the root to the hand at three times, the movement of the node,
    // and the number of events.
    std::vector<float> Watch(ModelSkeletal &hero) {
        const Vector3 start = hero.GetSpaceNode()->GetPosition();
        std::vector<float> seen;
        size_t events = 0;
        for (int i = 0; i < 30; ++i) {
            Run(1);
            events += hero.GetAnimPlayer().GetEvents().size();
            if (i % 10 == 9) seen.push_back(PositionOf(hero, kHand).x - PositionOf(hero, kRoot).x);
        }
        const Vector3 displacement = hero.GetSpaceNode()->GetPosition() - start;
        seen.insert(seen.end(), {displacement.x, displacement.y, displacement.z, float(events)});
        return seen;
    }
};
INSTANTIATE_TEST_SUITE_P(Thread, Movers, testing::Values(false));

TEST_P(Movers, OnlyOneMovesACharacter) {
    const std::pair<const char *, Take> movers[] = {{"walk", Walk}, {"hit", Hit}, {"wave", Wave}, {"fall", Fall}};
    for (const auto &[last, takeOver] : movers) {
        ModelSkeletal &twin = AddHero();
        takeOver(twin);
        const std::vector<float> expected = Watch(twin);
        twin.SetPhysicsEnable(false);
        for (const auto &[first, begin] : movers) {
            ModelSkeletal &hero = AddHero();
            begin(hero);
            Run(40);
            if (begin == Fall) hero.SetPhysicsEnable(false);
            takeOver(hero);
            EXPECT_THAT(Watch(hero), testing::Pointwise(testing::FloatNear(0.01f), expected)) << first << ", " << last;
            hero.SetPhysicsEnable(false);
        }
    }
}

TEST_P(Movers, PhysicsKeepsTheGraphButStartsNoAnimation) {
    ModelSkeletal &hero = AddHero();
    Wave(hero);
    Run(6);
    const float reach = PositionOf(hero, kHand).x;
    Fall(hero);
    hero.PlayAnimSegment("walk");
    hero.PlayAnimGroupList(std::vector<AnimPlayRequest>{{.anim = 0}});
    hero.UpdateBone();
    EXPECT_EQ(Watch(hero).back(), 0);
    EXPECT_TRUE(hero.GetAnimPlayer().IsAnimationTreeActive());
    hero.SetPhysicsEnable(false);
    Run(1);
    EXPECT_NEAR(PositionOf(hero, kHand).x, reach, 0.2f);
    EXPECT_THAT(TakeWarnings(), testing::HasSubstr("playing animation when physics is active"));
}

TEST_P(Movers, AnAnimationInterruptsAGraph) {
    ModelSkeletal &twin = AddHero();
    Wave(twin);
    const std::vector<float> expected = Watch(twin);
    for (const Take clip : {Walk, Hit, Fall}) {
        for (const bool isOff : {false, true}) {
            ModelSkeletal &hero = AddHero();
            Animator &animator = hero.GetAnimPlayer();
            Wave(hero);
            Run(10);
            if (isOff) animator.DeactivateAnimationTree();
            Walk(hero);
            Run(5);
            EXPECT_FALSE(animator.IsAnimationTreeActive());
            clip(hero);
            hero.SetPhysicsEnable(false);
            Run(5);
            animator.ActivateAnimationTree();
            EXPECT_THAT(Watch(hero), testing::Pointwise(testing::FloatNear(0.01f), expected));
        }
    }
}

// The same applies to objects that the character carries.
TEST_P(Movers, AnInvisibleCharacterKeepsThePoseOfAnEndedGraph) {
    const auto rest = [](ModelSkeletal &hero) {
        Animator &animator = hero.GetAnimPlayer();
        animator.SetAnimationTree(animator.CreateNode("Blend"), false);
    };
    const std::pair<Take, Take> cases[] = {
        {Wave, [](ModelSkeletal &hero) { hero.GetAnimPlayer().DeactivateAnimationTree(); }},
        {Wave, rest},
        {Walk, rest}};
    for (const auto &[begin, end] : cases) {
        ModelSkeletal &seen = AddHero(), &unseen = AddHero(), &carried = AddHero();
        scene->RemoveObject(&carried);
        ASSERT_TRUE(unseen.AttachToBone(&carried, kHand, 0));
        for (ModelSkeletal *hero : {&seen, &unseen}) begin(*hero);
        Run(1);
        unseen.SetVisible(false);
        Run(10);
        for (ModelSkeletal *hero : {&seen, &unseen}) end(*hero);
        Run(1);
        unseen.SetVisible(true);
        Run(1);
        const Vector3 hand = PositionOf(seen, kHand) - PositionOf(seen, kRoot);
        EXPECT_THAT(PositionOf(unseen, kHand) - PositionOf(unseen, kRoot), IsNear(hand)) << &end - &cases[0].second;
        EXPECT_THAT(carried.GetSpaceNode()->GetWorldPosition(), IsNear(PositionOf(unseen, kHand)));
    }
}

TEST_P(Movers, ATrackPausesForRagdollsAndEndsWithWalking) {
    rig.folder.Write("way.trk", TrackFile{.times = {0, 1000}, .segments = {{.positions = {{}, {6, 0, 0}}}}}.Bytes());
    ModelSkeletal &hero = AddHero();
    Walk(hero);
    Run(10);
    ASSERT_TRUE(hero.GetSpaceNode()->AttachToTrack(world.LoadTrack("way.trk").get(), {.relative = true}));
    Run(2);
    EXPECT_THAT(Go(hero, 10), IsNear({1, 0, 0}));
    Fall(hero);
    EXPECT_EQ(Go(hero, 10), Vector3{});
    hero.SetPhysicsEnable(false);
    EXPECT_THAT(Go(hero, 10), IsNear({1, 0, 0}));
    Wave(hero);
    EXPECT_THAT(Go(hero, 10), IsNear({1, 0, 0})) << "it moves only his bones";
    Walk(hero);
    Run(2);
    EXPECT_THAT(Go(hero, 8), IsNear({0, 0, 1}));
}

TEST_P(Movers, MoveToPausesWhileACharacterIsARagdoll) {
    ModelSkeletal &hero = AddHero();
    ISpaceNode &node = *hero.GetSpaceNode();
    const Vector3 start = node.GetWorldPosition();
    node.MoveTo(start + Vector3{0, 0, 9}, {.speed = 0.01f});
    Fall(hero);
    scene->StepMovingNodes(1000);
    EXPECT_EQ(node.GetWorldPosition(), start);
    hero.SetPhysicsEnable(false);
    scene->StepMovingNodes(300);
    EXPECT_THAT(node.GetWorldPosition() - start, IsNear({0, 0, 3}));
}

TEST_P(Movers, AGraphDoesNotRestoreARemovedRagdoll) {
    ModelSkeletal &hero = AddHero();
    Wave(hero);
    Run(1);
    const Vector3 position = PositionOf(hero, kRoot);
    hero.SetFlag(IModel::kEnablePhysics);
    scene->TriggerOpenModels({{9, 9, 9}, {-9, -9, -9}});
    ASSERT_TRUE(hero.IsPhysicsEnable());
    scene->GetOpenModels().CloseDue(scene->GetClock() + 7001);
    EXPECT_EQ(Watch(hero).back(), 0);
    EXPECT_GT(PositionOf(hero, kRoot).x, 1e30f);
    Wave(hero);
    Run(1);
    EXPECT_THAT(PositionOf(hero, kRoot), IsNear(position));
}

} // namespace
} // namespace kivo::tests
