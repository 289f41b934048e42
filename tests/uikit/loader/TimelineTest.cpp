/*
 * Tests how timelines from layout files move nodes: seeking, playing ranges and loops, caching,
 * nested layouts, and listeners that tear the tree down. The fixture puts one layout in the scene
 * and runs its timeline on the root, so that a test can seek or play and then read the properties
 * of named nodes.
 */
#include "tests/uikit/loader/LayoutFixture.h"
#include "uikit/loader/ActionTimelineCache.h"
#include "uikit/scroll/ScrollView.h"
#include "uikit/ui/LoadingBar.h"

namespace cocos2d::ui {
namespace {

using cocostudio::timeline::ActionTimeline, cocostudio::timeline::ActionTimelineCache;

struct TimelineTest : LayoutFixture {
    TimelineTest() {
        scene->addChild(root);
        root->runAction(timeline);
    }
    static void play(int frames) {
        while (frames-- > 0) tick(1 / 60.f);
    }

    // Both members are initialized before the constructor body, which attaches the root and starts
    // the timeline on it. The RefPtr lets a test ask for the target after the root is gone.
    Node *const root = CSLoader::createNode("ui/all.json");
    const RefPtr<ActionTimeline> timeline = CSLoader::createTimeline("ui/all.json");
};

TEST_F(TimelineTest, InterpolatesNumbersAndColorsButNotVisibility) {
    play(5);
    EXPECT_EQ(root->getColor(), Color3B::WHITE);
    // Frames outside the keys take the value of the nearest one, as -5 and 99 show. The color
    // fades over 60 frames, 4.25 per frame, so red is 255 - 31 * 4.25 = 123.25 at frame 31.
    // Visibility has nothing in between and switches at once.
    const std::tuple<int, float, Color3B, bool> frames[] = {{-5, 10, {255, 0, 0}, false},
                                                            {30, 55, {128, 0, 128}, false},
                                                            {31, 59.5f, {123, 0, 132}, true},
                                                            {99, 100, {0, 0, 255}, true}};
    for (const auto &[frame, x, color, visible] : frames) {
        timeline->gotoFrameAndPause(frame);
        play(2);
        EXPECT_EQ(find(root, "sprite")->getPositionX(), x);
        EXPECT_EQ(root->getColor(), color);
        EXPECT_EQ(find(root, "hidden")->isVisible(), visible);
    }
}

TEST_F(TimelineTest, PlaysARangeOnceOrInALoop) {
    timeline->gotoFrameAndPlay(10, 40, false);
    play(29);
    EXPECT_TRUE(timeline->isPlaying());
    EXPECT_EQ(timeline->getCurrentFrame(), 39);
    play(1);
    EXPECT_FALSE(timeline->isPlaying());
    play(5);
    EXPECT_EQ(find<LoadingBar>(root, "bar")->getPercent(), 40);

    timeline->gotoFrameAndPlay(10, 40, true);
    // 1000 seconds are 60000 frames, or 2000 whole loops of 30. The 2.5 frames left over lead to
    // 12.5, so one long step must wrap and keep the fraction.
    tick(1000 + 2.5f / 60);
    EXPECT_NEAR(find<LoadingBar>(root, "bar")->getPercent(), 12.5, 0.01);
    timeline->gotoFrameAndPlay(50, 20, true);
    play(3);
    EXPECT_EQ(timeline->getCurrentFrame(), 50);
    EXPECT_EQ(timeline->getTarget(), root);
}

TEST_F(TimelineTest, CanSeekBeforeItRunsAndDoesNotKeepItsRoot) {
    // The sought frame is applied as soon as the action gets its target: x is 55 before any tick.
    // The second root has no parent and is gone after tick(0), so the action must then report no
    // target.
    timeline->gotoFrameAndPause(30);
    Node *second = CSLoader::createNode("ui/all.json");
    const RefPtr copy = second->runAction(timeline);
    EXPECT_EQ(find(second, "sprite")->getPositionX(), 55);
    tick(0);
    EXPECT_FALSE(copy->getTarget());
}

TEST_F(TimelineTest, CachesFilesAndSkipsInvalidTracks) {
    // The tracks have, in order, no keys, a property that cannot be moved, an unknown node, and a
    // percent on the root. The last one works, but its value exceeds an int and is clamped.
    writeLayout("ui/all.json", R"({"timeline": {"duration": 7, "tracks": [{"node": "root", "property": "x"},
        {"node": "root", "property": "clip", "keys": [{}]}, {"node": "nobody", "property": "x", "keys": [{}]},
        {"node": "root", "property": "percent", "keys": [{}]}, {"node": "root", "property": "tag", "keys": [{"value": 1e99}]}]}})");
    // The rewritten file has no effect while the old timeline is cached.
    EXPECT_EQ(CSLoader::createTimeline("ui/all.json")->getDuration(), 60);
    ActionTimelineCache::getInstance()->removeAction("ui/all.json");
    ActionTimeline *fresh = CSLoader::createTimeline("ui/all.json");
    root->runAction(fresh);
    fresh->gotoFrameAndPause(0);
    EXPECT_EQ(std::pair(fresh->getDuration(), root->getTag()), std::pair(7, INT32_MAX));
    EXPECT_EQ(logged("cannot move \"clip\"") + logged("no node is named \"nobody\""), 2);
    EXPECT_FALSE(CSLoader::createTimeline("missing.csb"));
    EXPECT_EQ(CSLoader::createTimeline("ui/nested.json")->getDuration(), 0);
    // Without a duration the latest key frame of the tracks counts: 8, although that key is listed
    // first and the other track ends at 0.
    writeLayout("endless.json",
                R"({"timeline": {"tracks": [{"node": "root", "property": "x", "keys": [{"frame": 8}, {}]},
        {"node": "root", "property": "y", "keys": [{}]}]}})");
    EXPECT_EQ(CSLoader::createTimeline("endless.json")->getDuration(), 8);
}

// The timeline of the loaded layout only plays when the game starts it. Nested ones play by themselves. They find their
// root by the name in their own file, although the outer layout has renamed it.
TEST_F(TimelineTest, NestedTimelinesPlayAutomatically) {
    writeLayout("lamp.csb", R"({"nodeTree": {"name": "lamp", "children": [{"name": "light"}]},
        "timeline": {"duration": 10, "tracks": [
            {"node": "lamp", "property": "x", "keys": [{}, {"frame": 10, "value": 100}]},
            {"node": "light", "property": "y", "keys": [{}, {"frame": 10, "value": 50}]}]}})");
    writeTree("post.csb", R"({"classname": "ProjectNode", "file": "lamp.csb", "y": 3})"); // its root is lamp.csb
    writeLayout("street.csb", R"({"nodeTree": {"name": "street", "children": [
            {"classname": "ProjectNode", "file": "lamp.csb", "name": "first"},
            {"classname": "ProjectNode", "file": "post.csb", "name": "second"}]},
        "timeline": {"duration": 10, "tracks": [{"node": "street", "property": "x", "keys": [{"value": 9}]}]}})");

    // The result must not depend on which of the nested files has been preloaded.
    for (const char *cached : {"", "lamp.csb", "post.csb", "street.csb"}) {
        SCOPED_TRACE(cached);
        CSLoader::addPreloadNodeToCache(cached);
        Node *street = CSLoader::createNode("street.csb");
        scene->addChild(street);
        play(14); // frames; the timeline has 10
        for (const char *name : {"first", "second"}) {
            const Node *lamp = street->getChildByName(name);
            ASSERT_TRUE(lamp);
            // 14 frames of a loop of 10 end at frame 4: x is 100 * 4 / 10 = 40, and y is 50 * 4 /
            // 10 = 20.
            EXPECT_EQ(std::tuple(lamp->getPositionX(), lamp->getChildByName("light")->getPositionY()),
                      std::tuple(40, 20));
            EXPECT_EQ(lamp->getNumberOfRunningActions(), 1u);
            EXPECT_FALSE(lamp->getUserObject());
        }
        EXPECT_EQ(street->getNumberOfRunningActions(), 0u);
    }
}

TEST_F(TimelineTest, ListenersMayDestroyTheLayout) {
    writeLayout("grow.json", R"({"timeline": {"duration": 9, "tracks": [
        {"node": "scroll", "property": "innerHeight", "keys": [{}]}, {"node": "root", "property": "x", "keys": [{}]}]}})");
    ActionTimeline *grow = CSLoader::createTimeline("grow.json");
    root->runAction(grow);
    grow->gotoFrameAndPlay(0, 9, true);
    // The first track fires this listener, which takes the root away while the same timeline still
    // has a track for it. Playing on must not touch the destroyed nodes.
    find<ScrollView>(root, "scroll")->addEventListener([&](Widget *, int) { scene->removeAllChildren(); });
    play(2);
    EXPECT_FALSE(timeline->getTarget());
}

} // namespace
} // namespace cocos2d::ui
