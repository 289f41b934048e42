#pragma once

#include "uikit/ui/Layout.h"

#include <optional>

namespace cocos2d::ui {

// A window to a larger layout, the inner container, which holds the children. The player can drag the content, also by
// a widget in it; such a drag is not a click on the widget. After the release, the content glides on. A touch that
// stops the glide is not a click, either. By default, the view scrolls vertically, clips its content, and shows the top
// left of it.
//
// Drags and all scrolling that takes time go through the scroll step, scrollChildren(). Any listener may change or
// destroy the view.
class ScrollView : public Layout {
public:
    // Scripts use these numbers.
    enum class Direction { NONE, VERTICAL, HORIZONTAL, BOTH };
    enum class EventType { SCROLL_TO_TOP, SCROLL_TO_BOTTOM, SCROLL_TO_LEFT, SCROLL_TO_RIGHT, SCROLLING };

    static ScrollView *create() { return makeAutoreleased<ScrollView>(); }
    ScrollView();
    ~ScrollView() override;

    // --- The content

    // Anchored at its bottom left.
    Layout *getInnerContainer() const { return _inner; }
    // The container is never smaller than the view. The top left of the content keeps its position, unless this would
    // leave a gap.
    void setInnerContainerSize(const Size &size);
    const Size &getInnerContainerSize();

    // These refer to the inner container.
    using Layout::addChild;
    void addChild(Node *child, int localZOrder, int tag) override { _inner->addChild(child, localZOrder, tag); }
    void removeChild(Node *child, bool cleanup = true) override { _inner->removeChild(child, cleanup); }
    void removeAllChildren(bool cleanup = true) override { _inner->removeAllChildren(cleanup); }
    const NodeList &getChildren() const override { return _inner->getChildren(); }
    void setLayoutType(Type type) override { _inner->setLayoutType(type); }
    Type getLayoutType() const override { return _inner->getLayoutType(); }
    void requestDoLayout() override { _inner->requestDoLayout(); }
    void doLayout() override { _inner->doLayout(); }

    // --- Movement

    virtual void setDirection(Direction direction) { _direction = direction; }
    Direction getDirection() const { return _direction; }
    // If enabled, the content can go beyond an edge by a third of the view, and then comes back. Off by default.
    void setBounceEnabled(bool enabled) { _bounceEnabled = enabled; }
    bool isBounceEnabled() const { return _bounceEnabled; }
    void setInertiaScrollEnabled(bool enabled) { _inertiaScrollEnabled = enabled; }
    bool isInertiaScrollEnabled() const { return _inertiaScrollEnabled; }
    // A clone does not copy these three settings.
    // Acceleration of the glide, in points per second squared. Negative values slow it down.
    void setAccelerationRelease(float acceleration) { _accelerationRelease = acceleration; }
    // The content comes back from beyond an edge in 1 / `scale` seconds. With 0 or less, it stays there.
    void setBounceScale(float scale) { _bounceScale = scale; }
    // If true, the glide begins with the speed of the last moves, not with the average of the whole drag.
    void setAutoScrollSpeedLastAverage(bool enabled) { _autoScrollSpeedLastAverage = enabled; }

    void addEventListener(EventCallback listener) { _scrollListener.swap(listener); }

    // --- Scrolling to a position, in percent of the way from the left and from the top. An axis without a value does
    // not move, and neither does one along which the view does not scroll

    struct Percent {
        std::optional<float> x, y;
    };
    // Jumps there immediately, without calling the listener.
    void jumpToPercent(const Percent &percent);
    // Scrolls at a constant speed. If `attenuated` is true, slows down to a stop instead.
    void scrollToPercent(const Percent &percent, float seconds, bool attenuated);

    // The scroll step: calls the listener, and moves the content. Returns false if an edge has stopped it, which is
    // also reported to the listener. Hot path.
    virtual bool scrollChildren(float dx, float dy);
    // Called when a touch has been released.
    virtual void endRecordSlidAction();

    void interceptTouchEvent(TouchEventType type, Widget *sender, Touch *touch) override;
    // True for a touch that stops the content.
    bool keepsTouch(const Touch &touch) const override;
    void update(float seconds) override;
    void onEnter() override;

protected:
    bool onTouchBegan(Touch *touch, Event *event) override;
    void onTouchMoved(Touch *touch, Event *event) override;
    void onTouchEnded(Touch *touch, Event *event) override;
    void onTouchCancelled(Touch *touch, Event *event) override;
    void onSizeChanged() override;
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

    // In points. If the content is this close to an edge, it counts as being there, because it stops at the last whole
    // pixel before the edge.
    static constexpr float kAtEdge = 3;
    // True if there is more content along an axis. A positive `offset` asks for content at the left or at the bottom.
    virtual bool canScroll(float offset, float Vec2::*axis) const;
    // The lowest position of the inner container that leaves no gap; the highest is (0, 0).
    Vec2 getLowestPosition() const;

    bool isPressed() const { return _touch; }
    // True if the view is touched, scrolls to a position, or glides. False while it comes back from beyond an edge.
    bool isMoving() const { return _touch || _scrollAnimation || _glide; }
    // True if the last touch has dragged the content, and scrollToDestination() has not been called since its release.
    // Stays true when the content has stopped.
    bool wasDragged() const { return _wasDragged; }
    void reportScroll(EventType event);
    // Both take a position of the inner container.
    void jumpToDestination(const Vec2 &position);
    void scrollToDestination(const Vec2 &position, float seconds, bool attenuated);
    // Moves the container so that the content stays where it is on the screen.
    void shiftInnerContainer(const Vec2 &offset);
    // These describe the touch that has just been released: its whole movement in the view's space, without axes along
    // which another view has followed it, and its average speed in points per second.
    const Vec2 &getDragged() const { return _dragged; }
    Vec2 getReleaseVelocity() const;

    const RefPtr<Layout> _inner;

private:
    // A movement of the inner container that takes a given time.
    struct ScrollAnimation {
        enum class Easing { LINEAR, EASE_OUT, EASE_IN_OUT };

        Vec2 from, to;
        double seconds;
        Easing easing;
        double elapsed = 0;

        // Returns the new position.
        Vec2 advance(float interval);
        bool isOver() const;
    };
    struct Glide {
        Vec2 direction;
        float speed, acceleration;
        double elapsed = 0;
        Vec2 hidden; // part of the movement that is not shown yet, less than a pixel
        Vec2 shown;  // position of the content after the last step
    };
    // A view's claim to follow a touch along an axis. The highest claim wins; if several are equal, the innermost view.
    enum class Claim { NONE, SCROLLS, BOUNCES, CAN_SCROLL, WAS_GLIDING };

    bool scrollsAcross() const { return _direction == Direction::HORIZONTAL || _direction == Direction::BOTH; }
    bool scrollsDown() const { return _direction == Direction::VERTICAL || _direction == Direction::BOTH; }
    bool scrollsAlong(float Vec2::*axis) const { return axis == &Vec2::x ? scrollsAcross() : scrollsDown(); }
    Vec2 maskByDirection(const Vec2 &offset) const;
    Vec2 clampPosition(const Vec2 &position) const;
    Vec2 getPositionAt(const Percent &percent);

    void handlePressLogic(Touch *touch);
    void handleMoveLogic(Touch *touch);
    void handleReleaseLogic(Touch *touch);
    void shareTouch(const Touch &touch, Widget *sender);
    Claim getClaim(const Touch &touch, float Vec2::*axis) const;
    Vec2 maskByShare(const Vec2 &offset) const;
    // Movement of the touch, in the view's space.
    Vec2 getTouchOffset(const Touch &touch) const;
    bool isTouchLost() const;
    bool isDraggable() const { return isTouchEnabled() && isOpen(); }

    // True if a drag has set the content moving, and it has not stopped yet.
    bool isFlung() const;
    // The size of a window pixel in the view's space.
    Vec2 getPixelSize() const;
    void snapToPixel();
    void stopMoving();
    void updateScrollAnimation(float seconds);
    void stepGlide(float seconds);
    void stepBounce(float seconds);
    void endAutoScroll();
    bool checkNeedBounce();

    Direction _direction = Direction::VERTICAL;
    bool _bounceEnabled = false;
    bool _inertiaScrollEnabled = true;
    bool _autoScrollSpeedLastAverage = false;
    float _accelerationRelease = -1000;
    float _bounceScale = 5;
    Size _wantedInnerSize;
    Size _viewSize; // size of the view to which the inner container has been adapted
    EventCallback _scrollListener;

    RefPtr<Touch> _touch;            // touch that presses the view; only one at a time
    bool _stopsGlide = false;        // the touch has stopped a glide
    const Touch *_dragger = nullptr; // touch that dragged the view by a widget; may dangle, so only compare it
    std::optional<Vec2> _share;      // 1 for an axis on which the view follows the touch, else 0; empty before a drag
    Vec2 _lastTouchPosition;         // position of the touch at its last move, in the world
    Vec2 _dragged;
    Vec2 _recentMoveOffset; // sum of the touch's moves; halved in every frame
    float _slidTime = 0;    // duration of the touch in seconds
    float _restTime = 0;    // duration of the frames since its last move
    bool _movesInFrame = false;
    float _lastFrameInterval = 0;

    bool _wasDragged = false;
    std::optional<ScrollAnimation> _scrollAnimation;
    std::optional<Glide> _glide;
    std::optional<ScrollAnimation> _bounce;
    uint32_t _motionCount = 0; // changes when the current movement is stopped or replaced, for example by a listener
};

} // namespace cocos2d::ui
