#include "tests/support/TempFolder.h"
#include "tests/support/uikit/KitTest.h"
#include "uikit/action/Composites.h"
#include "uikit/action/Tweens.h"
#include "uikit/base/Configuration.h"
#include "uikit/event/EventDispatcher.h"
#include "uikit/node/LayerColor.h"

namespace cocos2d {
namespace {

using testing::ElementsAre;

std::string g_events;

// Logs the events of a scene: + entered, - left, ! cleaned up, ~ destroyed.
struct NamedScene : Scene {
    explicit NamedScene(const char *name) { setName(name); }
    ~NamedScene() override { report('~'); }
    void report(char what) { g_events += what + getName(); }
    void onEnter() override { report('+'), Scene::onEnter(); }
    void onExit() override { report('-'), Scene::onExit(); }
    void cleanup() override { report('!'), Scene::cleanup(); }
};

struct DirectorTest : KitTest {
    static Director &director() { return *Director::getInstance(); }
    static Scene *named(const char *name) { return makeAutoreleased<NamedScene>(name); }
    static std::string runTick() {
        director().updateLogic();
        return std::exchange(g_events, {});
    }
    void SetUp() override { g_events.clear(); }
    void listen(const char *event, std::function<void()> callback) {
        director().getEventDispatcher()->addCustomEventListener(event, [callback](EventCustom *) { callback(); });
    }
};

TEST_F(DirectorTest, ShowsTheTopSceneAtTheNextTick) {
    director().runWithScene(named("a"));
    EXPECT_FALSE(director().getRunningScene());
    EXPECT_EQ(runTick(), "+a");
    director().pushScene(named("b"));
    EXPECT_EQ(runTick(), "-a+b");
    director().replaceScene(named("skipped"));
    director().replaceScene(named("c"));
    EXPECT_EQ(runTick(), "!skipped-b!b~b+c~skipped");
    director().replaceScene(director().getRunningScene());
    EXPECT_EQ(runTick(), "");
    director().pushScene(named("d"));
    EXPECT_EQ(runTick(), "-c+d");
    director().popToSceneStackLevel(1);
    EXPECT_EQ(runTick(), "!c~c-d!d~d+a");

    director().pushScene(nullptr);
    director().replaceScene(addTo<Scene>(scene));
    director().popToSceneStackLevel(-1);
    EXPECT_EQ(runTick(), "");
    EXPECT_EQ(logged("the scene to show"), 2);
}

TEST_F(DirectorTest, PoppingTheLastSceneEndsTheDirectorAtTheNextTick) {
    director().runWithScene(named("a"));
    runTick();
    director().getRunningScene()->schedule(
        [](float) {
            director().popScene();
            director().updateLogic();
        },
        0, "pop");
    FileUtils *files = FileUtils::getInstance();
    EXPECT_EQ(runTick(), "");
    director().doRender();
    EXPECT_EQ(runTick(), "-a!a~a");
    EXPECT_FALSE(Director::findInstance());
    EXPECT_TRUE(FileUtils::hasInstance() && FileUtils::getInstance() == files);

    renderer.calls.clear();
    director().doRender(); // the new director has no view
    EXPECT_THAT(renderer.calls, testing::IsEmpty());
}

TEST_F(DirectorTest, AFrameClearsOnlyDepthAndSendsItsEvents) {
    for (const char *event : {Director::EVENT_AFTER_UPDATE, Director::EVENT_AFTER_VISIT, Director::EVENT_AFTER_DRAW})
        listen(event, [this, event] {
            renderer.calls.push_back(event);
            if (event != Director::EVENT_AFTER_UPDATE) director().doRender();
        });
    director().setNotificationNode(LayerColor::create(Color4B::WHITE));
    director().doRender();
    EXPECT_THAT(std::exchange(renderer.calls, {}), ElementsAre("clear 2", "viewport 0,0 640x480", "draw 2",
                                                               "director_after_draw", "viewport 0,0 640x480"));

    Scene *shown = Scene::create();
    for (int i = 0; i < 2; ++i) shown->addChild(LayerColor::create(Color4B::WHITE));
    director().runWithScene(shown);
    director().drawScene();
    EXPECT_THAT(renderer.calls, ElementsAre("director_after_update", "draw 4", "director_after_visit", "draw 2",
                                            "director_after_draw"));
    EXPECT_EQ(director().getTotalFrames(), 2u);
}

TEST_F(DirectorTest, PauseStopsTheTimeButNotSceneChanges) {
    std::vector<float> steps;
    scene->schedule([&](float seconds) { steps.push_back(seconds); }, 0, "step");
    director().pause();
    director().runWithScene(named("a"));
    EXPECT_EQ(runTick(), "+a");
    EXPECT_EQ(director().getAnimationInterval(), 0.25);
    const double time = director().getShaderTime();
    director().doRender();
    EXPECT_EQ(director().getShaderTime(), time);
    director().resume();
    director().doRender();
    EXPECT_EQ(director().getShaderTime(), time + director().getAnimationInterval());
    director().stopAnimation();
    for (int i = 0; i < 2; ++i) {
        director().advanceTime(0.25);
        director().updateLogic();
    }
    director().updateLogic(); // scripts may call it directly
    EXPECT_THAT(steps, ElementsAre(0, 0.25f, 0));
    EXPECT_EQ(director().getAnimationInterval(), 1 / 60.);
}

TEST_F(DirectorTest, BothProjectionsCoverTheFrame) {
    int changes = 0;
    listen(Director::EVENT_PROJECTION_CHANGED, [&] { ++changes; });
    for (const auto projection : {Director::Projection::_2D, Director::Projection::_3D})
        for (const Size window : {Size{320, 120}, Size{4, 3}}) {
            director().setProjection(projection);
            view->setDesignResolutionSize(window.width, window.height, ResolutionPolicy::EXACT_FIT);
            const Mat4 &matrix = director().getMatrix(MATRIX_STACK_TYPE::MATRIX_STACK_PROJECTION);
            for (const float corner : {0.f, 1.f}) {
                const Vec4 clip = matrix.transformVector({corner * window.width, corner * window.height, 0, 1});
                EXPECT_THAT((Vec2{clip.x, clip.y} / clip.w), IsNear(2 * corner - 1, 2 * corner - 1));
                EXPECT_LT(std::abs(clip.z), clip.w);
            }
            EXPECT_THAT(director().convertToGL({1, 1}), IsNear(1, window.height - 1));
            EXPECT_THAT(director().convertToUI({2, 1}), IsNear(2, window.height - 1));
        }
    director().setProjection(Director::Projection(7));
    EXPECT_EQ(std::pair(changes, logged("unrecognized projection")), std::pair(9, ptrdiff_t(1)));
}

TEST_F(DirectorTest, ANewDirectorReadsTheConfiguration) {
    director().purge();
    Configuration::getInstance()->setValue("cocos2d.x.fps", Value(20));
    Configuration::getInstance()->setValue("cocos2d.x.display_fps", Value(true));
    Configuration::getInstance()->setValue("cocos2d.x.gl.projection", Value("2d"));
    EXPECT_EQ(std::tuple(director().getAnimationInterval(), director().isDisplayStats(), director().getProjection()),
              std::tuple(0.05, true, Director::Projection::_2D));
}

// Scripts can load settings when the configuration already exists.
TEST_F(DirectorTest, LoadedSettingsChangeTheRunningDirector) {
    const kivo::tests::TempFolder folder;
    auto load = [&](const std::string &data) {
        folder.Write("c.plist", "<plist><dict><key>metadata</key><dict><key>format</key><integer>1</integer></dict>"
                                "<key>data</key><dict>" +
                                    data + "</dict></dict></plist>");
        Configuration::getInstance()->loadConfigFile("c.plist");
    };
    auto settings = [] {
        return std::tuple(director().getAnimationInterval(), director().isDisplayStats(), director().getProjection());
    };
    director().setProjection(Director::Projection::_2D);
    load("<key>cocos2d.x.fps</key><integer>20</integer><key>cocos2d.x.display_fps</key><true/>");
    EXPECT_EQ(settings(), std::tuple(0.05, true, Director::Projection::_2D));
    director().setDisplayStats(false);
    load("<key>cocos2d.x.display_fps</key><true/><key>cocos2d.x.gl.projection</key><string>3d</string>");
    EXPECT_EQ(settings(), std::tuple(0.05, false, Director::Projection::_3D));
}

TEST_F(DirectorTest, NodesVisitedManuallyExistUntilTheyAreDrawn) {
    Node *parent = Node::create();
    parent->addChild(LayerColor::create(Color4B::WHITE));
    parent->visit();
    parent->removeAllChildren();
    director().updateLogic();
    director().doRender();
    director().doRender();
    EXPECT_EQ(renderer.draws.size(), 1u);
}

// --- Depth

TEST_F(DirectorTest, LimitsTheDepthOfTheNodeTree) {
    Node *root = LayerColor::create(Color4B::WHITE), *leaf = root;
    for (int depth = 1; depth < Node::kMaxTreeDepth - 1; ++depth) {
        Node *above = Node::create();
        above->addChild(std::exchange(root, above));
    }
    Scene *shown = Scene::create();
    shown->addChild(root);
    director().runWithScene(shown);
    EXPECT_EQ(logged("too deep"), 0);
    EXPECT_FALSE(addTo(leaf)->getParent());
    addTo(scene)->addChild(root->clone());
    EXPECT_EQ(logged("would make the tree too deep"), 2);
    director().updateLogic();
    director().doRender();
    EXPECT_EQ(renderer.draws.size(), 1u);
}

TEST_F(DirectorTest, LimitsTheNestingOfActions) {
    FiniteTimeAction *action = MoveBy::create(1, {5, 0});
    for (int depth = 1; depth < Action::kMaxDepth; ++depth) action = Sequence::create({DelayTime::create(0), action});
    ASSERT_TRUE(action);
    EXPECT_FALSE(Spawn::create({action}) || RepeatForever::create(action) || EaseIn::create(action, 2));
    scene->runAction(action->clone());
    tick(1);
    EXPECT_EQ(scene->getPositionX(), 5);
}

TEST_F(DirectorTest, DeletesLongChainsWithoutRecursion) {
    RefPtr<Node> chain = named("end");
    tick(0);
    for (int i = 0; i < 300000; ++i) {
        const RefPtr link = makeRef<Node>();
        link->setUserObject(std::exchange(chain, link));
    }
    chain = nullptr;
    EXPECT_EQ(g_events, "~end");
}

} // namespace
} // namespace cocos2d
