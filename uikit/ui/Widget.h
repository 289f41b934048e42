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

// A node that can be pressed, anchored at its center. Its color and opacity also apply to its children.
//
// A touch counts if it begins inside the content, if the widget and all its ancestors are visible and enabled, and if
// none of them clips that point. At each step of a touch, the widgets above are notified first, and then the callback
// is called.
class Widget : public ProtectedNode {
public:
    // Scripts use these numbers.
    enum class TouchEventType { BEGAN, MOVED, ENDED /* inside */, CANCELED /* or ended outside */ };
    enum class TextureResType { LOCAL /* a file */, PLIST /* the name of a sprite frame */ };
    using TouchCallback = std::function<void(Widget *, TouchEventType)>;
    // The number is a value of the class's EventType.
    using EventCallback = std::function<void(Widget *, int)>;

    static Widget *create() { return makeAutoreleased<Widget>(); }
    Widget();
    ~Widget() override;
    // Also copies the callbacks.
    Widget *clone() const override { return static_cast<Widget *>(ProtectedNode::clone()); }

    // --- Size

    // If true, which is the default, the widget has the size of what it shows, and ignores the size that it is given.
    virtual void ignoreContentAdaptWithSize(bool ignore);
    bool isIgnoreContentAdaptWithSize() const { return _ignoreSize; }
    void setContentSize(const Size &size) override;
    // The size that the widget was given.
    const Size &getCustomSize() const { return _customSize; }
    // The size of what the widget shows. For a plain widget, the size that it was given.
    virtual Size getVirtualRendererSize() const { return _customSize; }

    // Tells a Layout above how to position the widget. Null by default.
    void setLayoutParameter(LayoutParameter *parameter);
    LayoutParameter *getLayoutParameter() const { return _layoutParameter; }
    // The space that the widget takes in its parent: scaled, but not rotated. A negative size stays negative.
    Rect getFootprint() const;

    // --- Pictures, by their number in the order in which the class uses them

    // Ignores an empty name, and a number that the class does not have. If the picture cannot be loaded, this is
    // logged, and the widget has none.
    void loadPicture(size_t number, const std::string &name, TextureResType kind = TextureResType::LOCAL);
    // A picture that is not in memory waits in the picture queue, and the old one stays visible until then. Does
    // nothing if the widget already shows this picture, or waits for it.
    void loadPictureDeferred(size_t number, const std::string &name, TextureResType kind = TextureResType::LOCAL);
    // Calls loadPicture() while the queue's loadsImmediately() is on, otherwise loadPictureDeferred().
    void requestPicture(size_t number, const std::string &name, TextureResType kind = TextureResType::LOCAL);
    // If false, all pictures are loaded immediately.
    virtual bool supportsDeferredTexture() const { return false; }
    // Called when the widget's turn in the picture queue has come.
    virtual void loadDeferredTexture();

    // --- State

    void setEnabled(bool enabled) { _enabled = enabled; }
    bool isEnabled() const { return _enabled; }
    // True while a touch holds the widget. If it is set to false during a touch, the click becomes a cancel.
    void setHighlighted(bool highlighted) { _highlighted = highlighted; }
    bool isHighlighted() const { return _enabled && _highlighted; }

    // --- Touches

    // Off by default.
    virtual void setTouchEnabled(bool enabled);
    bool isTouchEnabled() const { return _touchListener; }
    // If true, the widget's touches are not passed on. On by default.
    void setSwallowTouches(bool swallow);
    bool isSwallowTouches() const { return _swallowTouches; }
    // If true, the widgets above are notified of this widget's touches. On by default.
    void setPropagateTouchEvents(bool propagate) { _propagateTouchEvents = propagate; }
    bool isPropagateTouchEvents() const { return _propagateTouchEvents; }
    // Replaces the previous callback.
    void addTouchEventListener(TouchCallback callback) { _touchCallback.swap(callback); }
    // A click dispatches a custom event with this name, after the touch callback. The widget is its user data.
    void setCallbackName(const std::string &name) { _callbackName = name; }
    const std::string &getCallbackName() const { return _callbackName; }
    // Called after the class's own listener, when a widget was ticked, slid, typed in, selected from or turned.
    void addGenericEventListener(EventCallback callback) { _genericCallback.swap(callback); }

    // True if a point in the world is inside the content.
    virtual bool hitTest(const Vec2 &worldPoint) const;
    // In world coordinates.
    const Vec2 &getTouchBeganPosition() const { return _touchBeganPosition; }
    const Vec2 &getTouchMovePosition() const { return _touchMovePosition; }
    const Vec2 &getTouchEndPosition() const { return _touchEndPosition; }

    // Called when a widget below this one is touched. Passes the call on to the next widget above. Both widgets stay
    // alive during the call.
    virtual void interceptTouchEvent(TouchEventType type, Widget *sender, Touch *touch);
    // True if a touch is only for this widget, whatever it has hit inside.
    virtual bool keepsTouch(const Touch &) const { return false; }
    // The nearest ancestor that is a widget.
    Widget *getWidgetParent() const;

    void onExit() override;

protected:
    // The steps of a touch. The widget stays alive during the calls. The first returns true if the touch counts.
    virtual bool onTouchBegan(Touch *touch, Event *event);
    virtual void onTouchMoved(Touch *touch, Event *event);
    virtual void onTouchEnded(Touch *touch, Event *event);
    virtual void onTouchCancelled(Touch *touch, Event *event);
    // Calls the touch callback. Overrides react to a click when `type` is ENDED.
    virtual void reportTouch(TouchEventType type);
    // Calls the class's own listener, then the generic one. `listener` is a copy, because a listener may replace
    // itself.
    void reportEvent(EventCallback listener, int number);
    // True if the widget and all its ancestors are visible and enabled.
    bool isOpen() const;
    // Also false if one of them clips this point of the world.
    bool isOpenAt(const Vec2 &worldPoint) const;
    // True if the touch is on a pixel where the widget is visible.
    bool isReachable(const Touch &touch) const;
    // True if a widget above keeps the touch for itself. A widget must check this if it reacts as soon as it is
    // pressed, or if it does not notify the widgets above. It must then ignore the touch.
    bool isTakenByAncestor(const Touch &touch) const;
    void propagateTouchEvent(TouchEventType type, Touch *touch);

    virtual void onSizeChanged() {}
    // The size for a widget that does not ignore the size that it was given.
    virtual Size getGivenSize() const { return _customSize; }
    // Returns `size`, but takes sides that are 0 from `other`.
    static Size fillSides(const Size &size, const Size &other) {
        return {size.width != 0 ? size.width : other.width, size.height != 0 ? size.height : other.height};
    }
    // Call if an overridden getVirtualRendererSize() returns another value than before.
    void updateContentSize();

    // A class with pictures returns them here, and shows them again when onPicturesChanged() is called.
    virtual std::span<PictureSlot> getPictures() { return {}; }
    virtual void onPicturesChanged() {}

    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

private:
    friend class PictureQueue;

    void notifyParentLayout() const;
    void copyPictures(Widget &source);

    Size _customSize;
    bool _ignoreSize = true;
    bool _enabled = true;
    bool _highlighted = false;
    bool _swallowTouches = true;
    bool _propagateTouchEvents = true;
    bool _waitsForPictures = false; // set by PictureQueue
    Vec2 _touchBeganPosition, _touchMovePosition, _touchEndPosition;
    RefPtr<EventListenerTouchOneByOne> _touchListener;
    RefPtr<LayoutParameter> _layoutParameter;
    std::string _callbackName;
    TouchCallback _touchCallback;
    EventCallback _genericCallback;
};

} // namespace cocos2d::ui
