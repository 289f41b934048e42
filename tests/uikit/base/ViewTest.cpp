/*
 * Checks how design coordinates, frame pixels and the renderer's pixel rectangles are turned into
 * one another. Tests set a design size with a policy, then read back scales, viewports and scissor
 * rectangles, whose y axis starts at the top, unlike the design's. ViewTouches sends raw touches
 * through the view and notes what a listener receives. One test ends the director and looks for
 * anything still held.
 */
#include "tests/support/uikit/KitTest.h"
#include "uikit/action/Tweens.h"
#include "uikit/event/EventDispatcher.h"
#include "uikit/event/EventTouch.h"
#include "uikit/render/ScissorClip.h"

namespace cocos2d {
namespace {

using enum ResolutionPolicy;
using hal::PixelRect;
using testing::ElementsAre;
using ViewTest = KitTest;

TEST_F(ViewTest, EachPolicyFitsTheDesignSize) {
    // The axis scales are 800 / 200 = 4 and 400 / 200 = 2. NO_BORDER takes the larger: the picture
    // is 800 high, starts at (400 - 800) / 2 = -200 and shows 400 / 4 = 100 units from 50 up.
    // SHOW_ALL takes the smaller and centres 400 pixels. The FIXED policies keep one side and
    // adapt the other, as in 800 / 2 = 400.
    const struct {
        ResolutionPolicy policy;
        Vec2 scale;
        Size window;
        Rect viewport, visible;
    } cases[] = {
        {EXACT_FIT, {4, 2}, {200, 200}, {0, 0, 800, 400}, {0, 0, 200, 200}},
        {NO_BORDER, {4, 4}, {200, 200}, {0, -200, 800, 800}, {0, 50, 200, 100}},
        {SHOW_ALL, {2, 2}, {200, 200}, {200, 0, 400, 400}, {0, 0, 200, 200}},
        {FIXED_HEIGHT, {2, 2}, {400, 200}, {0, 0, 800, 400}, {0, 0, 400, 200}},
        {FIXED_WIDTH, {4, 4}, {200, 100}, {0, 0, 800, 400}, {0, 0, 200, 100}},
    };
    for (const auto &[policy, scale, window, viewport, visible] : cases) {
        SCOPED_TRACE(int(policy));
        view->setFrameSize(800, 400);
        view->setDesignResolutionSize(200, 200, policy);
        const Director &director = *Director::getInstance();
        EXPECT_EQ((Vec2{view->getScaleX(), view->getScaleY()}), scale);
        EXPECT_EQ(director.getWinSize(), window);
        EXPECT_EQ(view->getViewPortRect(), viewport);
        EXPECT_EQ(Rect(director.getVisibleOrigin(), director.getVisibleSize()), visible);
    }
}

TEST_F(ViewTest, AnEmptyDesignSizeUsesTheFrameSize) {
    GLView *fresh = GLView::createWithRect("ZidarUZ", {0, 0, 1280, 720});
    Director::getInstance()->setOpenGLView(fresh);
    EXPECT_FALSE(fresh->isOpenGLReady());
    EXPECT_EQ(logged("gl.max_texture_size: 4096"), 1);
    // The first size is the one a new view holds before any was set. NaN, negative and infinite
    // sizes are likewise replaced by the frame size.
    for (const Size design : {fresh->getDesignResolutionSize(), {NAN, 5}, {-1, 5}, {INFINITY, 5}}) {
        fresh->setFrameSize(1280, 720);
        fresh->setDesignResolutionSize(design.width, design.height, FIXED_HEIGHT);
        EXPECT_EQ(Director::getInstance()->getWinSize(), (Size{1280, 720}));
    }
    EXPECT_TRUE(fresh->isOpenGLReady());
}

TEST_F(ViewTest, TheViewportCoversTheFrame) {
    view->setDesignResolutionSize(100, 100, SHOW_ALL);
    renderer.calls.clear();
    view->setViewPortInPoints(10, 10, 20, 20);
    EXPECT_THAT(renderer.calls, ElementsAre("viewport 0,0 640x480"));
}

TEST_F(ViewTest, ScalesAndFlipsScissorRectangles) {
    view->setDesignResolutionSize(320, 240, EXACT_FIT);
    // The scale is 2. The edges in y, 40.4 and 122.2, become pixels 40 and 122, so the height is
    // 82, though 40.9 * 2 alone is 81.8.
    view->setScissorInPoints(10.7f, 20.2f, 30.5f, 40.9f);
    EXPECT_EQ(renderer.state.scissor, (PixelRect{21, 480 - 40 - 82, 61, 82}));
    EXPECT_FALSE(view->isScissorEnabled());

    view->setDesignResolutionSize(160, 240, SHOW_ALL); // the UI still fills the frame, stretched
    view->setScissorInPoints(0, 0, 160, 10);
    EXPECT_EQ(renderer.state.scissor, (PixelRect{0, 460, 640, 20}));

    const auto target = renderer.createOffscreenRenderTarget();
    target->setColorTexture(renderer.createRenderTexture(64, 64, hal::TextureFormat::A8R8G8B8, false));
    renderer.setOffscreenRenderTarget(target);
    view->setFrameZoomFactor(2);
    // The zoom doubles the scales to 8 and 4, and y is flipped within the target's height of 64,
    // not the frame's 480.
    view->setScissorInPoints(1, 1, 2, 2);
    EXPECT_EQ(renderer.state.scissor, (PixelRect{8, 64 - 4 - 8, 16, 8}));
}

TEST_F(ViewTest, AdjacentClipsLeaveNoGap) {
    // With more than 640 units a unit is less than a pixel, so strip edges fall between pixels. A
    // strip must start at the pixel where the one before it ended.
    for (float design = 641; design < 1400; design += 97) {
        view->setDesignResolutionSize(design, design, EXACT_FIT);
        int end = 0;
        for (float x = 0; x < design; x += 101) {
            view->setScissorInPoints(x, 0, std::min(101.f, design - x), design);
            EXPECT_EQ(renderer.state.scissor.x, end);
            EXPECT_EQ(renderer.state.scissor.height, 480);
            end += renderer.state.scissor.width;
        }
        EXPECT_EQ(end, 640);
    }
}

TEST_F(ViewTest, ClipsCanBeNestedAndRestoreTheirState) {
    ScissorClip outer, inner;
    outer.begin({100, 100, 200, 200});
    for (int round = 0; round < 2; ++round) {
        // The outer clip cuts this to x 250 to 300 and y 100 to 150, and the flip gives 480 - 100
        // - 50 = 330.
        inner.begin({250, 0, 200, 150});
        EXPECT_EQ(renderer.state.scissor, (PixelRect{250, 330, 50, 50}));
        inner.end();
        EXPECT_EQ(renderer.state.scissor, (PixelRect{100, 180, 200, 200}));
        EXPECT_TRUE(renderer.state.raster.scissorTest);
    }
    outer.end();
    EXPECT_EQ(renderer.state.scissor, (PixelRect{0, 0, 640, 480}));
    EXPECT_FALSE(renderer.state.raster.scissorTest);
}

TEST_F(ViewTest, EndingTheDirectorStopsEverything) {
    constexpr auto kModelView = MATRIX_STACK_TYPE::MATRIX_STACK_MODELVIEW;
    tick(0);
    // The listener and the scheduled callback hold copies, so a use count of 1 later proves that
    // both were destroyed.
    const auto held = std::make_shared<int>();
    Director *director = Director::getInstance();
    director->pushMatrix(kModelView);
    director->multiplyMatrix(kModelView, Mat4::createTranslation(1, 2, 3));
    director->getEventDispatcher()->addCustomEventListener("e", [held](EventCustom *) {});
    scene->runAction(DelayTime::create(9));
    scene->schedule([held, director](float) { director->end(); }, 0, "end");
    // end() takes effect in the next update: the first one runs the callback and leaves the
    // director in place, the second takes it down.
    director->updateLogic();
    EXPECT_EQ(Director::findInstance(), director);
    director->updateLogic();
    EXPECT_EQ(held.use_count(), 1);
    EXPECT_EQ(scene->getNumberOfRunningActions(), 0u);
    EXPECT_EQ(logged("deallocing GLViewImpl") + logged("deallocing Director"), 2);
    // getInstance() makes a new director here, whose matrix stack must not contain the old
    // translation.
    Director::getInstance()->popMatrix(kModelView);
    EXPECT_EQ(Director::getInstance()->getMatrix(kModelView), Mat4::IDENTITY);
}

struct ViewTouches : KitTest {
    ViewTouches() {
        auto *listener = EventListenerTouchAllAtOnce::create();
        auto note = [this](char phase) {
            return [this, phase](const std::vector<Touch *> &touches, Event *event) {
                received += phase + std::to_string(touches.size());
                last = touches.back();
                if (stops) event->stopPropagation();
            };
        };
        listener->setOnTouchesBeganCallback(note('b'));
        listener->setOnTouchesMovedCallback(note('m'));
        listener->setOnTouchesEndedCallback(note('e'));
        listener->setOnTouchesCancelledCallback(note('c'));
        EventDispatcher::getInstance()->addEventListenerWithFixedPriority(listener, 1);
    }
    static std::vector<TouchPoint> ids(std::initializer_list<intptr_t> list) {
        std::vector<TouchPoint> points;
        for (intptr_t id : list) points.push_back({id});
        return points;
    }
    std::string received;
    RefPtr<Touch> last;
    bool stops = false;
};

TEST_F(ViewTouches, TouchesMatchTheDisplayedPosition) {
    view->setDesignResolutionSize(160, 240, SHOW_ALL);
    // The frame is 640 by 480 and y counts from the top. getLocation() uses the stretched scales 4
    // and 2, which gives (0, 0). getLocationInView() uses the scale 2 for both axes and the bar of
    // 160 pixels: (0 - 160) / 2 = -80.
    EXPECT_FALSE(view->handleTouchesBegin({{{77, 0, 480, 0.25, 2}}}));
    EXPECT_EQ(last->getLocation(), Vec2::ZERO);
    EXPECT_EQ(last->getLocationInView(), (Vec2{-80, 240}));
    EXPECT_EQ(last->getDelta(), Vec2::ZERO);
    EXPECT_EQ(std::pair(last->getPressure(), last->getMaxPressure()), std::pair(0.25, 2.0));
    stops = true;
    EXPECT_TRUE(view->handleTouchesMove({{{77, 40, 460}}}));
    EXPECT_TRUE(view->handleTouchesEnd({{{77, 640, 0}}}));
    EXPECT_EQ(last->getLocation(), (Vec2{160, 240}));
    EXPECT_EQ(last->getPreviousLocation(), (Vec2{10, 10}));
    EXPECT_EQ(last->getStartLocation(), Vec2::ZERO);
    EXPECT_EQ(last->getReferenceCount(), 1u);
}

TEST_F(ViewTouches, TracksFifteenTouchesAndReusesTheirIndexes) {
    // Fifteen touches are accepted and the sixteenth is dropped. Ending touch 4 frees index 3,
    // which touch 16 then gets.
    view->handleTouchesBegin(ids({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16}));
    EXPECT_EQ(logged("The touches is more than MAX_TOUCHES, unusedIndex = -1"), 1);
    EXPECT_FALSE(view->handleTouchesBegin(ids({1})));
    EXPECT_EQ(logged("touchesBegan: size = 0"), 1);
    view->handleTouchesMove(ids({16, 2}));
    EXPECT_EQ(logged("if the index doesn't exist, it is an error"), 1);
    view->handleTouchesEnd(ids({4}));
    view->handleTouchesBegin(ids({16}));
    EXPECT_EQ(last->getID(), 3);
    EXPECT_EQ(received, "b15m1e1b1");
}

TEST_F(ViewTouches, ACancelOrUnknownEndRemovesAllTouches) {
    view->handleTouchesBegin(ids({1, 2, 3}));
    // The callback is told of touch 2 alone, but the view forgets all three, so the move finds no
    // touch. Ending the unknown 9 clears the list as well, without a callback.
    view->handleTouchesCancel(ids({2}));
    view->handleTouchesMove(ids({1}));
    view->handleTouchesBegin(ids({1, 2}));
    view->handleTouchesEnd(ids({9}));
    view->handleTouchesMove(ids({1, 2}));
    EXPECT_EQ(received, "b3c1b2");
    EXPECT_EQ(logged("touchesMoved: size = 0"), 2);
    EXPECT_EQ(logged("touchesEnded or touchesCancel: size = 0"), 1);
}

} // namespace
} // namespace cocos2d
