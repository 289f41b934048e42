/*
 * Exposes the event system to scripts: the dispatcher, the events, the touches and the listeners.
 * A script creates a listener, sets its callbacks and adds it to the dispatcher with a scene graph
 * or a fixed priority. The dispatcher later calls it with event or touch objects. The listener
 * classes other than their base have a create row, while the event classes and Touch have none, so
 * scripts get those objects from callbacks and read them through the getters. BindEvents registers
 * the two bases, Event and EventListener, before the classes derived from them.
 */
#include "engine/zidaruz/script/Class.h"
#include "uikit/event/EventDispatcher.h"
#include "uikit/event/EventKeyboard.h"
#include "uikit/event/EventMouse.h"
#include "uikit/event/EventTouch.h"
#include "uikit/node/Node.h"

namespace kivo::zidaruz {

using namespace cocos2d;

namespace {

// Scripts reach the dispatcher through getInstance here or through getEventDispatcher of the
// Director. The lambda for dispatchCustomEvent takes the name alone, so scripts cannot attach data
// to the event, and any further C++ parameter keeps its default value.
constexpr Methods<EventDispatcher> kDispatcher = {
    Static<"getInstance", &EventDispatcher::getInstance>,
    Method<"addEventListenerWithSceneGraphPriority", &EventDispatcher::addEventListenerWithSceneGraphPriority>,
    Method<"addEventListenerWithFixedPriority", &EventDispatcher::addEventListenerWithFixedPriority>,
    Method<"addCustomEventListener", &EventDispatcher::addCustomEventListener>,
    Method<"removeEventListener", &EventDispatcher::removeEventListener>,
    Method<"removeEventListenersForTarget", &EventDispatcher::removeEventListenersForTarget>,
    Method<"removeAllEventListeners", &EventDispatcher::removeAllEventListeners>,
    Method<"setEnabled", &EventDispatcher::setEnabled>,
    Method<"isEnabled", &EventDispatcher::isEnabled>,
    Method<"dispatchEvent", &EventDispatcher::dispatchEvent>,
    Method<"dispatchCustomEvent",
           [](EventDispatcher &self, const std::string &name) { self.dispatchCustomEvent(name); }>,
};

// --- Events

constexpr Methods<Event> kEvent = {
    Method<"getType", &Event::getType>,
    Method<"stopPropagation", &Event::stopPropagation>,
    Method<"isStopped", &Event::isStopped>,
    Method<"getCurrentTarget", &Event::getCurrentTarget>,
};

// The name is the one thing added to the rows of Event, which this class gets through its base in
// BindEvents.
constexpr Methods<EventCustom> kEventCustom = {
    Method<"getEventName", &EventCustom::getEventName>,
};

// One event class serves both directions of a key, so isPressed is what tells a press from a
// release.
constexpr Methods<EventKeyboard> kEventKeyboard = {
    Method<"getKeyCode", &EventKeyboard::getKeyCode>,
    Method<"isPressed", &EventKeyboard::isPressed>,
};

// The same class stands for button, move and scroll events. Check getMouseEventType before using
// the button or the scroll values, since they matter for some types and not for others.
constexpr Methods<EventMouse> kEventMouse = {
    Method<"getMouseEventType", &EventMouse::getMouseEventType>,
    Method<"getCursorX", &EventMouse::getCursorX>,
    Method<"getCursorY", &EventMouse::getCursorY>,
    Method<"getMouseButton", &EventMouse::getMouseButton>,
    Method<"getScrollX", &EventMouse::getScrollX>,
    Method<"getScrollY", &EventMouse::getScrollY>,
};

// Holds several touches at once, so getTouches gives a list, and getEventCode tells which phase
// they are in.
constexpr Methods<EventTouch> kEventTouch = {
    Method<"getEventCode", &EventTouch::getEventCode>,
    Method<"getTouches", &EventTouch::getTouches>,
};

// The last two parameters of setTouchInfo become 0 if a script leaves them out. A pointer to a
// member function carries no default arguments, so Defaults has to repeat them here. The getters
// come in two sets, and those that end in InView give the position in view coordinates rather than
// in GL coordinates.
constexpr Methods<Touch> kTouch = {
    Method<"setTouchInfo", Defaults<&Touch::setTouchInfo, 0, 0>>,
    Method<"getID", &Touch::getID>,
    Method<"getPressure", &Touch::getPressure>,
    Method<"getMaxPressure", &Touch::getMaxPressure>,
    Method<"getLocation", &Touch::getLocation>,
    Method<"getPreviousLocation", &Touch::getPreviousLocation>,
    Method<"getStartLocation", &Touch::getStartLocation>,
    Method<"getDelta", &Touch::getDelta>,
    Method<"getLocationInView", &Touch::getLocationInView>,
    Method<"getPreviousLocationInView", &Touch::getPreviousLocationInView>,
    Method<"getStartLocationInView", &Touch::getStartLocationInView>,
};

// --- Listeners

constexpr Methods<EventListener> kListener = {
    Method<"setEnabled", &EventListener::setEnabled>,
    Method<"isEnabled", &EventListener::isEnabled>,
};

// There is no setter for the callback, so a script has to give what the listener needs to create.
constexpr Methods<EventListenerCustom> kCustomListener = {
    Static<"create", &EventListenerCustom::create>,
};

// Unlike the custom listener, this one is created first and gets its callbacks afterwards, one for
// each direction of the key.
constexpr Methods<EventListenerKeyboard> kKeyboardListener = {
    Static<"create", &EventListenerKeyboard::create>,
    Method<"setOnKeyPressedCallback", &EventListenerKeyboard::setOnKeyPressedCallback>,
    Method<"setOnKeyReleasedCallback", &EventListenerKeyboard::setOnKeyReleasedCallback>,
};

// Has a separate callback for each kind of mouse event, so a script sets just those that it needs.
constexpr Methods<EventListenerMouse> kMouseListener = {
    Static<"create", &EventListenerMouse::create>,
    Method<"setOnMouseDownCallback", &EventListenerMouse::setOnMouseDownCallback>,
    Method<"setOnMouseUpCallback", &EventListenerMouse::setOnMouseUpCallback>,
    Method<"setOnMouseMoveCallback", &EventListenerMouse::setOnMouseMoveCallback>,
    Method<"setOnMouseScrollCallback", &EventListenerMouse::setOnMouseScrollCallback>,
};

using OneByOne = EventListenerTouchOneByOne;
// In cocos2d-x the began callback returns a bool: true claims the touch, and only then do the
// moved, ended and cancelled callbacks get it. With swallowing on, a claimed touch is not passed
// on to listeners that come later.
constexpr Methods<OneByOne> kOneByOne = {
    Static<"create", &OneByOne::create>,
    Method<"setOnTouchBeganCallback", &OneByOne::setOnTouchBeganCallback>,
    Method<"setOnTouchMovedCallback", &OneByOne::setOnTouchMovedCallback>,
    Method<"setOnTouchEndedCallback", &OneByOne::setOnTouchEndedCallback>,
    Method<"setOnTouchCancelledCallback", &OneByOne::setOnTouchCancelledCallback>,
    Method<"setSwallowTouches", &OneByOne::setSwallowTouches>,
    Method<"isSwallowTouches", &OneByOne::isSwallowTouches>,
};

using AllAtOnce = EventListenerTouchAllAtOnce;
// Gets the touches of an event together. It has no rows for swallowing, because no single touch is
// claimed here.
constexpr Methods<AllAtOnce> kAllAtOnce = {
    Static<"create", &AllAtOnce::create>,
    Method<"setOnTouchesBeganCallback", &AllAtOnce::setOnTouchesBeganCallback>,
    Method<"setOnTouchesMovedCallback", &AllAtOnce::setOnTouchesMovedCallback>,
    Method<"setOnTouchesEndedCallback", &AllAtOnce::setOnTouchesEndedCallback>,
    Method<"setOnTouchesCancelledCallback", &AllAtOnce::setOnTouchesCancelledCallback>,
};

} // namespace

// Ref must already be bound. A new event or listener class goes after the line of its base.
void BindEvents() {
    BindClass<EventDispatcher, Ref>(kCore, "EventDispatcher", kDispatcher);
    BindClass<Event, Ref>(kCore, "Event", kEvent);
    BindClass<EventCustom, Event>(kCore, "EventCustom", kEventCustom);
    BindClass<EventKeyboard, Event>(kCore, "EventKeyboard", kEventKeyboard);
    BindClass<EventMouse, Event>(kCore, "EventMouse", kEventMouse);
    BindClass<EventTouch, Event>(kCore, "EventTouch", kEventTouch);
    BindClass<Touch, Ref>(kCore, "Touch", kTouch);

    // The five listener classes below name EventListener as their base, so this line has to stay
    // above them.
    BindClass<EventListener, Ref>(kCore, "EventListener", kListener);
    BindClass<EventListenerCustom, EventListener>(kCore, "EventListenerCustom", kCustomListener);
    BindClass<EventListenerKeyboard, EventListener>(kCore, "EventListenerKeyboard", kKeyboardListener);
    BindClass<EventListenerMouse, EventListener>(kCore, "EventListenerMouse", kMouseListener);
    // The alias shortens the C++ code alone. Scripts see the full name in the string.
    BindClass<OneByOne, EventListener>(kCore, "EventListenerTouchOneByOne", kOneByOne);
    BindClass<AllAtOnce, EventListener>(kCore, "EventListenerTouchAllAtOnce", kAllAtOnce);

    // The enums belong to the values that getType, getKeyCode, getMouseEventType and getEventCode
    // return.
    BindEnum<Event::Type>();
    BindEnum<EventListener::Type>();
    BindEnum<EventKeyboard::KeyCode>();
    BindEnum<EventMouse::MouseEventType>();
    BindEnum<EventTouch::EventCode>();
    // These are bound one by one as constants, under the same names that they have in EventMouse.
    // Scripts compare them with the result of getMouseButton.
    BindConstant("MOUSE_BUTTON_LEFT", EventMouse::MOUSE_BUTTON_LEFT);
    BindConstant("MOUSE_BUTTON_RIGHT", EventMouse::MOUSE_BUTTON_RIGHT);
    BindConstant("MOUSE_BUTTON_MIDDLE", EventMouse::MOUSE_BUTTON_MIDDLE);
}

} // namespace kivo::zidaruz
