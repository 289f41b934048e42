#pragma once

#include "uikit/node/ProtectedNode.h"

#include <span>

namespace cocos2d {
class Event;
class EventListenerTouchOneByOne;
class Touch;
} // namespace cocos2d

namespace cocos2d::ui {

class LayoutParameter;
class PictureSlot;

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
    // The number is one of the class's EventType.
    using EventCallback = std::function<void(Widget *, int)>;

    static Widget *create() { return makeAutoreleased<Widget>(); }
    Widget();
    ~Widget() override;
    // With its callbacks.
    Widget *clone() const override { return static_cast<Widget *>(ProtectedNode::clone()); }

    // --- Size

    // While it ignores the size that it is given, as at first, it has that of what it shows.
    virtual void ignoreContentAdaptWithSize(bool ignore);
    bool isIgnoreContentAdaptWithSize() const { return _ignoreSize; }
    void setContentSize(const Size &size) override;
    // The one that it was given.
    const Size &getCustomSize() const { return _customSize; }
    // That of what it shows; a plain widget's is the one that it was given.
    virtual Size getVirtualRendererSize() const { return _customSize; }

    // How a Layout above it is to place it; null at first.
    void setLayoutParameter(LayoutParameter *parameter);
    LayoutParameter *getLayoutParameter() const { return _layoutParameter; }
    // The room that it takes in its parent: scaled, but not turned. A negative size stays so.
    Rect getFootprint() const;

    // --- Pictures, by their number in the order in which the class takes them

    // An empty name, and a number that the class does not have, are ignored. A picture that does not load is logged,
    // and leaves none.
    void loadPicture(size_t number, const std::string &name, TextureResType kind = TextureResType::LOCAL);
    // One that is not in memory waits in the picture queue, and the old one shows meanwhile. The one that it
    // has, or waits for, is ignored.
    void loadPictureDeferred(size_t number, const std::string &name, TextureResType kind = TextureResType::LOCAL);
    // The first while the queue's switch is on, else the second.
    void requestPicture(size_t number, const std::string &name, TextureResType kind = TextureResType::LOCAL);
    // Otherwise all are loaded at once.
    virtual bool supportsDeferredTexture() const { return false; }
    // Its turn has come.
    virtual void loadDeferredTexture();

    // --- State

    void setEnabled(bool enabled) { _enabled = enabled; }
    bool isEnabled() const { return _enabled; }
    // While a touch holds it. Whoever takes this away turns the click into a cancel.
    void setHighlighted(bool highlighted) { _highlighted = highlighted; }
    bool isHighlighted() const { return _enabled && _highlighted; }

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
    // A click dispatches the custom event of this name, after the touch callback; the widget is its user data.
    void setCallbackName(const std::string &name) { _callbackName = name; }
    const std::string &getCallbackName() const { return _callbackName; }
    // Hears, after the class's own listener, that a widget was ticked, slid, typed in, selected from or turned.
    void addGenericEventListener(EventCallback callback) { _genericCallback.swap(callback); }

    // Whether a point of the world lies within the content.
    virtual bool hitTest(const Vec2 &worldPoint) const;
    // In the world.
    const Vec2 &getTouchBeganPosition() const { return _touchBeganPosition; }
    const Vec2 &getTouchMovePosition() const { return _touchMovePosition; }
    const Vec2 &getTouchEndPosition() const { return _touchEndPosition; }

    // A widget below this one is touched. It hands that on upwards. Both widgets live until it is over.
    virtual void interceptTouchEvent(TouchEventType type, Widget *sender, Touch *touch);
    // Whether a touch is for this widget alone, whatever it has met in it.
    virtual bool keepsTouch(const Touch &) const { return false; }
    // The nearest one above it, whatever lies between.
    Widget *getWidgetParent() const;

    void onExit() override;

protected:
    // The listener's steps; the widget lives until they are over. The first answers whether the touch counts.
    virtual bool onTouchBegan(Touch *touch, Event *event);
    virtual void onTouchMoved(Touch *touch, Event *event);
    virtual void onTouchEnded(Touch *touch, Event *event);
    virtual void onTouchCancelled(Touch *touch, Event *event);
    // Tells the callback. An overrider does on ENDED what a click does.
    virtual void reportTouch(TouchEventType type);
    // Tells the class's own listener, then the generic one. A copy, for a listener may replace itself.
    void reportEvent(EventCallback listener, int number);
    // It and all above it are visible and enabled.
    bool isOpen() const;
    // And none has clipped that point of the world away.
    bool isOpenAt(const Vec2 &worldPoint) const;
    // The touch is on a pixel that shows it.
    bool isReachable(const Touch &touch) const;
    // For one that acts as soon as it is pressed, or does not let those above know: it has to leave that touch alone.
    bool isKeptAbove(const Touch &touch) const;
    void propagateTouchEvent(TouchEventType type, Touch *touch);

    virtual void onSizeChanged() {}
    // Its size while it does not ignore the one that it was given.
    virtual Size getGivenSize() const { return _customSize; }
    // The first, with the other's sides where it has none.
    static Size fillSides(const Size &size, const Size &other) {
        return {size.width != 0 ? size.width : other.width, size.height != 0 ? size.height : other.height};
    }
    // For an overrider of getVirtualRendererSize, when the answer has changed.
    void updateContentSize();

    // A class with pictures has them side by side, and shows them anew when it is told.
    virtual std::span<PictureSlot> getPictures() { return {}; }
    virtual void onPicturesChanged() {}

    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

private:
    friend class PictureQueue;

    void tellLayoutAbove() const;
    void copyPictures(Widget &source);

    Size _customSize;
    bool _ignoreSize = true;
    bool _enabled = true;
    bool _highlighted = false;
    bool _swallowTouches = true;
    bool _propagateTouchEvents = true;
    bool _waitsForPictures = false; // the queue's
    Vec2 _touchBeganPosition, _touchMovePosition, _touchEndPosition;
    RefPtr<EventListenerTouchOneByOne> _touchListener;
    RefPtr<LayoutParameter> _layoutParameter;
    std::string _callbackName;
    TouchCallback _touchCallback;
    EventCallback _genericCallback;
};

} // namespace cocos2d::ui
