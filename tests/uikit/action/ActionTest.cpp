#include "tests/support/uikit/KitTest.h"
#include "uikit/action/Composites.h"
#include "uikit/action/Instants.h"
#include "uikit/action/Tweens.h"

namespace cocos2d {
namespace {

struct ActionTest : KitTest {
    CallFunc *append(const char *word) {
        return CallFunc::create([this, word] { output += word; });
    }
    static MoveBy *right(float seconds, float distance) { return MoveBy::create(seconds, {distance, 0}); }

    Node *node = addTo(scene);
    std::string output;
};

TEST_F(ActionTest, TweensInterpolateAndEndExactly) {
    using Read = std::function<float(Node *)>;
    const Read x = &Node::getPositionX, scale = &Node::getScaleY, angle = &Node::getRotation;
    const Read opacity = &Node::getOpacity, green = [](Node *target) { return target->getColor().g; };
    const struct {
        RefPtr<Action> action;
        Read read;
        float half, end;
    } cases[] = {
        {MoveTo::create(1, {0.1f, 0}), x, 500.05f, 0.1f},
        {MoveBy::create(1, {0.3f, 0}), x, 1000.15f, 1000 + 0.3f},
        {ScaleTo::create(1, 0.1f), scale, 1.55f, 0.1f},
        {ScaleBy::create(1, 9, 2), scale, 4.5f, 6},
        {RotateTo::create(1, 10), angle, 360, 10},
        {RotateBy::create(1, -720), angle, -10, -370},
        {FadeTo::create(1, 201), opacity, 151, 201},
        {FadeIn::create(1), opacity, 178, 255},
        {FadeOut::create(1), opacity, 51, 0},
        {TintTo::create(1, 255, 55, 0), green, 155, 55},
        {EaseIn::create(right(1, 100), 3), x, 1012.5f, 1100},
        {EaseOut::create(right(1, 100), 2), x, 1070.711f, 1100},
        {EaseInOut::create(right(1, 100), 3), x, 1050, 1100},
        {Repeat::create(right(0.2f, 10), 5), x, 1025, 1050},
        {Spawn::create({FadeOut::create(1), right(0.25f, 8)}), x, 1008, 1008},
    };
    for (const auto &[original, read, half, end] : cases)
        for (const RefPtr<Action> &action : {original, RefPtr(original->clone())}) {
            SCOPED_TRACE(typeid(*action).name());
            EXPECT_EQ(typeid(*action), typeid(*original));
            Node *target = addTo(scene);
            target->setPositionX(1000);
            target->setScale(3);
            target->setRotation(350);
            target->setOpacity(101);
            target->runAction(action);
            tick(0.5f);
            EXPECT_NEAR(read(target), half, 1e-3);
            for (int i = 0; i < 30; ++i) tick(1.f / 60);
            EXPECT_EQ(read(target), end);
            EXPECT_TRUE(action->isDone());
            EXPECT_EQ(target->getNumberOfRunningActions(), 0u);
        }
}

TEST_F(ActionTest, EaseInOutIsSlowAtBothEnds) {
    node->runAction(EaseInOut::create(right(4, 100), 2));
    tick(1);
    EXPECT_EQ(node->getPositionX(), 12.5f);
    tick(2);
    EXPECT_EQ(node->getPositionX(), 87.5f);
}

TEST_F(ActionTest, SimultaneousMovesAddUp) {
    node->runAction(right(1, 100));
    node->runAction(MoveBy::create(2, {0, 50}));
    tick(0.5f);
    node->setPositionX(node->getPositionX() + 7);
    tick(2);
    EXPECT_EQ(node->getPosition(), (Vec2{107, 50}));

    node->setRotation(360e6); // as large as after turning for days
    node->runAction(RotateBy::create(1, 3));
    tick(0.5f);
    EXPECT_EQ(node->getRotation(), 360e6 + 1.5);
}

TEST_F(ActionTest, RemainingTimePassesToTheNextAction) {
    node->runAction(Sequence::create({append("a"), right(1, 10), Hide::create(), append("b"), DelayTime::create(0.25f),
                                      Sequence::create({right(1, 100), append("c")}), Show::create()}));
    tick(1.5f);
    EXPECT_EQ(output, "ab");
    EXPECT_FLOAT_EQ(node->getPositionX(), 35);
    EXPECT_FALSE(node->isVisible());
    tick(100);
    EXPECT_EQ(output, "abc");
    EXPECT_EQ(node->getPositionX(), 110);
    EXPECT_TRUE(node->isVisible());
}

TEST_F(ActionTest, RoundingErrorsOfFrameTimesDoNotDelayActions) {
    node->runAction(Repeat::create(Sequence::create({DelayTime::create(0.3f), append("x")}), 3));
    for (int frame = 1; frame <= 10; ++frame) {
        tick(0.1f);
        EXPECT_EQ(output.size(), size_t(frame / 3)) << frame;
    }
}

TEST_F(ActionTest, RepeatForeverKeepsItsRhythmAndNeverHangs) {
    node->runAction(RepeatForever::create(Sequence::create({right(0.25f, 1), append("x")})));
    for (int frame = 0; frame < 100; ++frame) tick(0.6f);
    EXPECT_EQ(output.size(), 240u);
    EXPECT_NEAR(node->getPositionX(), 240, 1e-3);

    node->stopAllActions();
    output.clear();
    node->runAction(RepeatForever::create(append("i")));
    node->runAction(RepeatForever::create(Sequence::create({DelayTime::create(1e-4f), append("t")})));
    tick(1e6f);
    EXPECT_EQ(output, "i" + std::string(RepeatForever::kMaxRoundsPerStep, 't'));
}

TEST_F(ActionTest, BillionsOfRepetitionsDoNotHang) {
    node->runAction(Sequence::create({Repeat::create(append("i"), UINT32_MAX), append("x")}));
    tick(0);
    EXPECT_TRUE(output == std::string(Repeat::kMaxRoundsPerStep, 'i') + "x");
}

TEST_F(ActionTest, NestedRepeatsShareTheirLimitPerTick) {
    node->runAction(Repeat::create(Sequence::create({Repeat::create(append("i"), 1000)}), 1000));
    tick(0);
    EXPECT_EQ(output.size(), Repeat::kMaxRoundsPerStep);

    output.clear();
    node->runAction(Repeat::create(Repeat::create(append("i"), 3), 2));
    tick(0);
    EXPECT_EQ(output, "iiiiii");

    output.clear();
    node->runAction(
        RepeatForever::create(Sequence::create({DelayTime::create(1e-3f), Repeat::create(append("i"), 1000)})));
    tick(60);
    EXPECT_EQ(output.size(), Repeat::kMaxRoundsPerStep);
}

TEST_F(ActionTest, InvalidArgumentsEndImmediately) {
    node->runAction(Sequence::create({Sequence::create({}), Spawn::create({}), Repeat::create(append("never"), 0),
                                      right(-1, 5), right(NAN, 5), EaseIn::create(append("x"), NAN)}));
    tick(0);
    EXPECT_EQ(output, "x");
    EXPECT_EQ(node->getPositionX(), 10);
    EXPECT_EQ(node->runAction(Sequence::create({append("a"), nullptr})), nullptr);
    EXPECT_EQ(Repeat::create(nullptr, 2), nullptr);
    EXPECT_EQ(log.size(), 2u);
}

TEST_F(ActionTest, SteepEasingEndsItsActionOnce) {
    node->runAction(EaseInOut::create(Sequence::create({DelayTime::create(1), append("x")}), 200));
    for (int frame = 0; frame < 12; ++frame) tick(0.1f);
    EXPECT_EQ(output, "x");
}

TEST_F(ActionTest, RunningActionsAreCloned) {
    MoveBy *step = right(1, 10);
    Node *second = addTo(scene), *third = addTo(scene);
    EXPECT_EQ(node->runAction(step), step);
    EXPECT_NE(second->runAction(step), step);
    third->runAction(Spawn::create({step, Sequence::create({step, step})}));
    tick(2);
    EXPECT_EQ(std::tuple(node->getPositionX(), second->getPositionX(), third->getPositionX()), std::tuple(10, 10, 30));
}

TEST_F(ActionTest, OnlyRunningNodesUpdateTheirActions) {
    const RefPtr outside(Node::create());
    for (Node *target : {node, outside.get()}) target->runAction(right(4, 4));
    node->pause();
    outside->resume();
    tick(1);
    EXPECT_EQ(node->getPositionX() + outside->getPositionX(), 0);
    node->resume();
    scene->addChild(outside);
    Scheduler::getInstance()->setTimeScale(2);
    tick(1);
    EXPECT_EQ(std::pair(node->getPositionX(), outside->getPositionX()), std::pair(2.f, 2.f));
}

TEST_F(ActionTest, StopsActionsByPointerAndTag) {
    Action *first = node->runAction(right(1, 1)), *second = node->runAction(right(1, 10));
    node->runAction(right(1, 100));
    second->setTag(7);
    scene->stopAction(first);
    EXPECT_EQ(node->getNumberOfRunningActions(), 3u);
    node->stopAction(first);
    node->stopActionByTag(7);
    node->stopActionByTag(Action::INVALID_TAG);
    tick(1);
    EXPECT_EQ(node->getPositionX(), 100);
}

TEST_F(ActionTest, CallbacksMayStopOrRestartTheirAction) {
    node->runAction(
        Sequence::create({CallFunc::create([&] { node->stopAllActions(); }), append("never"), right(1, 9)}));
    node->runAction(append("nor this"));
    tick(1);
    EXPECT_EQ(output, "");

    Action *again = nullptr;
    auto restart = [&] {
        if (output.size() > 1) return;
        node->stopAction(again);
        EXPECT_EQ(node->runAction(again), again);
    };
    again = node->runAction(Sequence::create({append("a"), CallFunc::create(restart), append("b")}));
    tick(1);
    EXPECT_EQ(output, "a");
    tick(1);
    EXPECT_EQ(output, "aab");
    EXPECT_EQ(node->getNumberOfRunningActions(), 0u);
}

TEST_F(ActionTest, CallbacksMayDestroyTheirNode) {
    tick(0);
    const auto held = std::make_shared<int>();
    auto remove = [&, held] {
        node->removeFromParent(false);
        Scheduler::getInstance()->update(1); // refused
    };
    node->runAction(RepeatForever::create(Spawn::create({CallFunc::create(remove), right(1, 1)})));
    node->runAction(append("never"));
    tick(0.5f);
    EXPECT_EQ(output, "");
    EXPECT_EQ(held.use_count(), 2); // the two references of this test
}

TEST_F(ActionTest, ASequenceContinuesAfterRemoveSelf) {
    const RefPtr kept(node);
    auto look = [&] { output += node->getParent() ? "still there" : "gone"; };
    node->runAction(Sequence::create({FadeOut::create(1), RemoveSelf::create(), CallFunc::create(look)}));
    node->runAction(DelayTime::create(9));
    tick(1);
    EXPECT_EQ(output, "gone");
    EXPECT_EQ(node->getNumberOfRunningActions(), 0u);
}

// --- Timers

using TimerTest = ActionTest;

TEST_F(TimerTest, KeepsItsIntervalAndPassesTheElapsedTime) {
    std::vector<float> passed;
    node->schedule([&](float seconds) { passed.push_back(seconds); }, 1, "t");
    for (int frame = 0; frame < 4; ++frame) tick(0.75f);
    tick(10);
    tick(0.5f);
    node->pause();
    tick(10);
    node->resume();
    for (float odd : {-1.f, NAN, INFINITY}) tick(odd);
    tick(0.5f);
    EXPECT_THAT(passed, testing::ElementsAre(1.5f, 0.75f, 0.75f, 10, 1));
}

TEST_F(TimerTest, CallbacksMayChangeAnyTimer) {
    node->schedule(
        [&](float) {
            node->schedule([&](float) { output += "A"; }, 0, "a");
            node->unschedule("b");
            output += "a";
        },
        0, "a");
    node->schedule([&](float) { output += "b"; }, 0, "b");
    node->scheduleOnce([&](float) { output += "c"; }, 0, "c");
    node->runAction(CallFunc::create([&] { node->scheduleOnce([&](float) { output += "d"; }, 0, "d"); }));
    tick(1);
    EXPECT_EQ(output, "ac");
    tick(1);
    tick(1);
    EXPECT_EQ(output, "acdAA");
    EXPECT_FALSE(node->isScheduled("c"));
}

TEST_F(TimerTest, TimersOfANodeEndWithIt) {
    struct Counter : Node {
        void update(float) override { removeFromParent(false), setTag(1); }
    };
    Node *counter = addTo<Counter>(scene);
    tick(0);
    counter->scheduleUpdate();
    const auto held = std::make_shared<int>();
    counter->schedule([&, held](float) { output += "never"; }, 0, "t");
    Scheduler::getInstance()->schedule([&](float) { output += "x"; }, this, 0, "t");
    tick(1);
    EXPECT_EQ(held.use_count(), 1);
    Scheduler::getInstance()->unschedule("t", this);
    tick(1);
    EXPECT_EQ(output, "x");
}

} // namespace
} // namespace cocos2d
