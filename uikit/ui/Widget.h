#pragma once

#include "uikit/node/ProtectedNode.h"

namespace cocos2d {
class EventListenerTouchOneByOne;
class Touch;
} // namespace cocos2d

namespace cocos2d::ui {

// A node that can be pressed, anchored at its middle. It hands its colour and opacity on to its children.
//
// A touch counts when it begins within the content, the widget and all above it are visible and enabled, and nothing
// above has clipped the place away. At each step the widgets above hear of it first, and then the callback.
class Widget : public ProtectedNode {
public:
    // Scripts know these numbers.
    enum class TouchEventType { BEGAN, MOVED, ENDED /* inside */, CANCELED /* or ended outside */ };
    enum class TextureResType { LOCAL /* a file */, PLIST /* the name of a sprite frame */ };
    using TouchCallback = std::function<void(Widget *, TouchEventType)>;

    static Widget *create() { return makeAutoreleased<Widget>(); }
    Widget();
    ~Widget() override;
    // With its callback, and with clones of those children that are widgets.
    Widget *clone() const override;

    // --- Size

    // While it ignores the size that it is given, as at first, it has that of what it shows.
    virtual void ignoreContentAdaptWithSize(bool ignore);
    bool isIgnoreContentAdaptWithSize() const { return _ignoreSize; }
    void setContentSize(const Size &size) override;
    // The one that it was given.
    const Size &getCustomSize() const { return _customSize; }
    // That of what it shows; a plain widget's is the one that it was given.
    virtual Size getVirtualRendererSize() const { return _customSize; }

    // --- State

    virtual void setEnabled(bool enabled);
    bool isEnabled() const { return _enabled; }
    // While a touch holds it. Whoever takes this away turns the click into a cancel.
    void setHighlighted(bool highlighted);
    bool isHighlighted() const { return _highlighted; }

    // --- Touches

    // Not at first.
    virtual void setTouchEnabled(bool enabled);
    bool isTouchEnabled() const { return _touchListener; }
    // Whether its touches go no further; so at first.
    void setSwallowTouches(bool swallow);
    bool isSwallowTouches() const { return _swallowTouches; }
    // Whether the widgets above it hear of its touches; so at first.
    void setPropagateTouchEvents(bool propagate) { _propagateTouchEvents = propagate; }
    bool isPropagateTouchEvents() const { return _propagateTouchEvents; }
    // In place of the one before.
    void addTouchEventListener(TouchCallback callback) { _touchCallback.swap(callback); }

    // Whether a point of the world lies within the content.
    virtual bool hitTest(const Vec2 &worldPoint) const;
    // In the world.
    const Vec2 &getTouchBeganPosition() const { return _touchBeganPosition; }
    const Vec2 &getTouchMovePosition() const { return _touchMovePosition; }
    const Vec2 &getTouchEndPosition() const { return _touchEndPosition; }

    // A widget below this one is touched. It hands that on upwards. Both widgets live until it is over.
    virtual void interceptTouchEvent(TouchEventType type, Widget *sender, Touch *touch);
    // The nearest one above it, whatever lies between.
    Widget *getWidgetParent() const;

    void onExit() override;

protected:
    // The listener's steps; the widget lives until they are over. The first answers whether the touch counts.
    virtual bool onTouchBegan(Touch *touch);
    virtual void onTouchMoved(Touch *touch);
    virtual void onTouchEnded(Touch *touch);
    virtual void onTouchCancelled(Touch *touch);
    // Tells the callback. An overrider does on ENDED what a click does.
    virtual void reportTouch(TouchEventType type);

    // It has been highlighted, enabled, or the reverse.
    virtual void onPressStateChanged() {}
    virtual void onSizeChanged() {}
    // For an overrider of getVirtualRendererSize, when the answer has changed.
    void updateContentSize();

    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

private:
    bool isReachable(const Vec2 &worldPoint) const;
    void propagateTouchEvent(TouchEventType type, Touch *touch);

    Size _customSize;
    bool _ignoreSize = true;
    bool _enabled = true;
    bool _highlighted = false;
    bool _swallowTouches = true;
    bool _propagateTouchEvents = true;
    Vec2 _touchBeganPosition, _touchMovePosition, _touchEndPosition;
    RefPtr<EventListenerTouchOneByOne> _touchListener;
    TouchCallback _touchCallback;
};

} // namespace cocos2d::ui
