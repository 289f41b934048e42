#pragma once

#include "uikit/ui/Layout.h"

#include <optional>

namespace cocos2d::ui {

// A window on a larger layout, the inner container, which holds the children. The player drags it, also by a widget in
// it, whose click that drag then is not; let go, it glides on, and a touch that stops the glide is no click either. It
// is vertical at first, clips, and shows the top left of its content.
//
// Drags and all scrolling that takes time go through the scroll step. Any listener may change or destroy the view.
class ScrollView : public Layout {
public:
    // Scripts know these numbers.
    enum class Direction { NONE, VERTICAL, HORIZONTAL, BOTH };
    enum class EventType { SCROLL_TO_TOP, SCROLL_TO_BOTTOM, SCROLL_TO_LEFT, SCROLL_TO_RIGHT, SCROLLING };

    static ScrollView *create() { return makeAutoreleased<ScrollView>(); }
    ScrollView();
    ~ScrollView() override;

    // --- The content

    // Anchored at its bottom left.
    Layout *getInnerContainer() const { return _inner; }
    // It is never smaller than the view. The content's top left stays where it is, unless that would leave a gap.
    void setInnerContainerSize(const Size &size);
    const Size &getInnerContainerSize();

    // These are the inner container's.
    using Layout::addChild;
    void addChild(Node *child, int localZOrder, int tag) override { _inner->addChild(child, localZOrder, tag); }
    void removeChild(Node *child, bool cleanup = true) override { _inner->removeChild(child, cleanup); }
    void removeAllChildren(bool cleanup = true) override { _inner->removeAllChildren(cleanup); }
    const NodeList &getChildren() const override { return _inner->getChildren(); }
    void setLayoutType(Type type) override { _inner->setLayoutType(type); }
    Type getLayoutType() const override { return _inner->getLayoutType(); }
    void requestDoLayout() override { _inner->requestDoLayout(); }
    void doLayout() override { _inner->doLayout(); }

    // --- How it moves

    virtual void setDirection(Direction direction) { _direction = direction; }
    Direction getDirection() const { return _direction; }
    // The content may then go a third of the view beyond an edge, and comes back. Not at first.
    void setBounceEnabled(bool enabled) { _bounceEnabled = enabled; }
    bool isBounceEnabled() const { return _bounceEnabled; }
    void setInertiaScrollEnabled(bool enabled) { _inertiaScrollEnabled = enabled; }
    bool isInertiaScrollEnabled() const { return _inertiaScrollEnabled; }
    // A clone does not take these three over.
    // Of the glide, in points a second squared: what is negative slows it down.
    void setAccelerationRelease(float acceleration) { _accelerationRelease = acceleration; }
    // The way back takes one over this many seconds. With 0 or less the content stays out.
    void setBounceScale(float scale) { _bounceScale = scale; }
    // Whether the glide begins with the speed of the last moves, not with the average of the whole drag.
    void setAutoScrollSpeedLastAverage(bool enabled) { _autoScrollSpeedLastAverage = enabled; }

    void addEventListener(EventCallback listener) { _scrollListener.swap(listener); }

    // --- Going to a place, in percent of the way from the left and from the top. An axis without one, and one along
    // which the view does not scroll, stays as it is

    struct Percent {
        std::optional<float> x, y;
    };
    // At once, and without a word to the listener.
    void jumpToPercent(const Percent &percent);
    // At an even speed, or attenuated: slowing down to a stop.
    void scrollToPercent(const Percent &percent, float seconds, bool attenuated);

    // The scroll step: tells the listener, and moves the content. False when an edge has stopped it, which is told too.
    // Hot.
    virtual bool scrollChildren(float dx, float dy);
    // A touch has let go.
    virtual void endRecordSlidAction();

    void interceptTouchEvent(TouchEventType type, Widget *sender, Touch *touch) override;
    // One that stops it.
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

    // Points: a content that is so near an edge counts as being there, for it rests on the last whole pixel before.
    static constexpr float kAtEdge = 3;
    // Whether its content goes on that way along an axis: to the left or to the bottom of it, when the way is positive.
    virtual bool hasRoom(float way, float Vec2::*axis) const;
    // The lowest position of the inner container that leaves no gap; the highest is (0, 0).
    Vec2 getLowestPosition() const;

    bool isPressed() const { return _touch; }
    // Or on its way by itself.
    bool isMoving() const { return _touch || _travel || _glide; }
    // By the last drag, and nobody has sent it elsewhere since.
    bool isThrown() const { return _isThrown; }
    void reportScroll(EventType event);
    // Both take a position of the inner container.
    void jumpToDestination(const Vec2 &position);
    void scrollToDestination(const Vec2 &position, float seconds, bool attenuated);
    // Moves the container under a content that stays where it is on the screen.
    void shiftInnerContainer(const Vec2 &offset);
    // Of the touch that has just let go: its whole way in the view's space, without the axes along which another view
    // has followed it, and its average in points a second.
    const Vec2 &getDragged() const { return _dragged; }
    Vec2 getReleaseVelocity() const;

    const RefPtr<Layout> _inner;

private:
    // A way of the inner container that takes a given time.
    struct Travel {
        enum class Pace { EVEN, SLOWING, GENTLE };

        Vec2 from, to;
        double seconds;
        Pace pace;
        double elapsed = 0;

        // Answers where it is now.
        Vec2 advance(float interval);
        bool isOver() const;
    };
    struct Glide {
        Vec2 direction;
        float speed, acceleration;
        double elapsed = 0;
        Vec2 hidden; // the part of its way that is not shown yet, less than a pixel
        Vec2 shown;  // where that has left the content
    };
    // To follow a touch along an axis: the highest gets it, and of equals the innermost.
    enum class Claim { NONE, SCROLLS, BOUNCES, HAS_ROOM, WAS_GLIDING };

    bool scrollsAcross() const { return _direction == Direction::HORIZONTAL || _direction == Direction::BOTH; }
    bool scrollsDown() const { return _direction == Direction::VERTICAL || _direction == Direction::BOTH; }
    bool scrollsAlong(float Vec2::*axis) const { return axis == &Vec2::x ? scrollsAcross() : scrollsDown(); }
    Vec2 keepToDirection(const Vec2 &offset) const;
    Vec2 keepInside(const Vec2 &position) const;
    Vec2 getPositionAt(const Percent &percent);

    void handlePressLogic(Touch *touch);
    void handleMoveLogic(Touch *touch);
    void handleReleaseLogic(Touch *touch);
    void shareTouch(const Touch &touch, Widget *sender);
    Claim getClaim(const Touch &touch, float Vec2::*axis) const;
    Vec2 keepToShare(const Vec2 &offset) const;
    // In the view's space.
    Vec2 getWay(const Touch &touch) const;
    bool hasLostItsTouch() const;
    bool isDraggable() const { return isTouchEnabled() && isOpen(); }

    // A drag has sent the content off, and it is on its way.
    bool isFlung() const;
    // Of the window's, in the view's space.
    Vec2 getPixelSize() const;
    void restOnPixel();
    void stopMoving();
    void stepTravel(float seconds);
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
    Size _viewSize; // to which the inner container has been fitted
    EventCallback _scrollListener;

    RefPtr<Touch> _touch;            // that presses it: one at a time
    bool _stopsGlide = false;        // the touch
    const Touch *_dragger = nullptr; // that has dragged it by a widget; to be compared alone
    std::optional<Vec2> _share;      // 1 along an axis on which it follows the touch, else 0; nothing before a drag
    Vec2 _followedTo;                // where it was at its last move, in the world
    Vec2 _dragged;
    Vec2 _recentMoveOffset; // the touch's moves, each halved for every frame since
    float _slidTime = 0;    // seconds that it has lasted
    float _lastFrameInterval = 0;

    bool _isThrown = false;
    std::optional<Travel> _travel;
    std::optional<Glide> _glide;
    std::optional<Travel> _bounce;
    uint32_t _motionCount = 0; // changes when a listener stops or replaces what is being stepped
};

} // namespace cocos2d::ui
