#pragma once

#include "tests/support/uikit/TextTest.h"
#include "uikit/ui/Widget.h"

namespace cocos2d::ui {

// The UI kit with the images "wide.png" (8 x 2), "square.png" (4 x 4), and "dot.png" (2 x 2). Also simulates touches.
class WidgetFixture : public TextTest {
protected:
    static constexpr float kFrame = 1 / 50.f; // seconds

    WidgetFixture() {
        folder.Write("wide.png", kivo::tests::PictureFile("rrrrgggg rrrrgggg"));
        folder.Write("square.png", kivo::tests::PictureFile("bbbb bbbb bbbb bbbb"));
        folder.Write("dot.png", kivo::tests::PictureFile("ww ww"));
    }

    // `at` is in world space.
    bool press(const Vec2 &at, int finger = 0) { return touch(&GLView::handleTouchesBegin, at, finger); }
    bool moveTo(const Vec2 &at, int finger = 0) { return touch(&GLView::handleTouchesMove, at, finger); }
    bool lift(const Vec2 &at, int finger = 0) { return touch(&GLView::handleTouchesEnd, at, finger); }
    void click(const Vec2 &at) {
        press(at);
        lift(at);
    }
    // Moves the finger in equal steps, one for each frame.
    void drag(const Vec2 &from, const Vec2 &to, int frames) {
        press(from);
        for (int frame = 1; frame <= frames; ++frame) {
            moveTo(from + (to - from) * float(frame) / float(frames));
            tick(kFrame);
        }
        lift(to);
    }
    static void pass(int frames) {
        while (frames-- > 0) tick(kFrame);
    }

    // Adds the widget to the scene, with its bottom left corner at the origin.
    template <class T>
    T *show(T *widget, const Size &size = {}) {
        if (size != Size::ZERO) widget->setContentSize(size);
        widget->setAnchorPoint(Vec2::ZERO);
        scene->addChild(widget);
        return widget;
    }
    static Widget *makeBlank(const Size &size, const std::string &name = "") {
        Widget *widget = Widget::create();
        widget->setContentSize(size);
        widget->setName(name);
        return widget;
    }
    // Returns a listener that appends `mark` and its number to `received`.
    auto note(std::string mark = "") {
        return [this, mark](Widget *, auto number) { received += mark + std::to_string(int(number)); };
    }
    std::string takeReceived() { return std::exchange(received, ""); }

    std::string received;

private:
    bool touch(bool (GLView::*handle)(std::span<const TouchPoint>), const Vec2 &at, int finger) {
        const TouchPoint point{finger, at.x, view->getFrameSize().height - at.y};
        return (view->*handle)({&point, 1});
    }
};

} // namespace cocos2d::ui
