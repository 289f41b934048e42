#pragma once

#include "uikit/base/RefPtr.h"
#include "uikit/event/Event.h"
#include "uikit/event/EventListener.h"
#include "uikit/event/Touch.h"

#include <array>

namespace cocos2d {

// Touches that began, moved or ended together. Each is first passed to the one-by-one listeners, until one stops it.
// The touches that were not stopped then go to the all-at-once listeners. The event counts as stopped if any of the
// touches was.
class EventTouch : public Event {
public:
    // Scripts use these numbers.
    enum class EventCode { BEGAN, MOVED, ENDED, CANCELLED };

    EventTouch(EventCode code, std::vector<RefPtr<Touch>> touches)
        : Event(Type::TOUCH), _eventCode(code), _touches(std::move(touches)) {}

    EventCode getEventCode() const { return _eventCode; }
    std::vector<Touch *> getTouches() const { return {_touches.begin(), _touches.end()}; }
    // The touches for the listener that is being called.
    const std::vector<Touch *> &getCurrentTouches() const { return _currentTouches; }

private:
    friend class EventDispatcher;

    const EventCode _eventCode;
    const std::vector<RefPtr<Touch>> _touches;
    std::vector<Touch *> _currentTouches;
};

// Receives each touch separately. If the callback for its beginning returns true, the listener has claimed the touch,
// and also receives the rest of it.
class EventListenerTouchOneByOne : public EventListener {
    using EventCode = EventTouch::EventCode;

public:
    using BeganCallback = std::function<bool(Touch *, Event *)>;
    using Callback = std::function<void(Touch *, Event *)>;

    static EventListenerTouchOneByOne *create() { return makeAutoreleased<EventListenerTouchOneByOne>(); }
    EventListenerTouchOneByOne() : EventListener(Type::TOUCH_ONE_BY_ONE) {}

    void setOnTouchBeganCallback(BeganCallback callback) { _onBegan.swap(callback); }
    void setOnTouchMovedCallback(Callback callback) { _onMoved.swap(callback); }
    void setOnTouchEndedCallback(Callback callback) { _onEnded.swap(callback); }
    void setOnTouchCancelledCallback(Callback callback) { _onCancelled.swap(callback); }
    // If true, touches that the listener has claimed are not passed on to further listeners. Off by default.
    void setSwallowTouches(bool swallow) { _swallowTouches = swallow; }
    bool isSwallowTouches() const { return _swallowTouches; }

private:
    // A touch may be dropped without an event, so a claim holds no pointer, and ends when the touch's id is used again.
    struct Claim {
        int touchId;
        uint32_t objectId;
    };

    void onEvent(Event &event) override;
    bool handleBegan(Touch &touch, Event &event);
    bool handleClaimed(EventCode code, Touch &touch, Event &event);

    BeganCallback _onBegan;
    Callback _onMoved;
    Callback _onEnded;
    Callback _onCancelled;
    bool _swallowTouches = false;
    std::vector<Claim> _claims;
};

class EventListenerTouchAllAtOnce : public EventListener {
    using EventCode = EventTouch::EventCode;

public:
    using Callback = std::function<void(const std::vector<Touch *> &, Event *)>;

    static EventListenerTouchAllAtOnce *create() { return makeAutoreleased<EventListenerTouchAllAtOnce>(); }
    EventListenerTouchAllAtOnce() : EventListener(Type::TOUCH_ALL_AT_ONCE) {}

    void setOnTouchesBeganCallback(Callback callback) { on(EventCode::BEGAN).swap(callback); }
    void setOnTouchesMovedCallback(Callback callback) { on(EventCode::MOVED).swap(callback); }
    void setOnTouchesEndedCallback(Callback callback) { on(EventCode::ENDED).swap(callback); }
    void setOnTouchesCancelledCallback(Callback callback) { on(EventCode::CANCELLED).swap(callback); }

private:
    Callback &on(EventCode code) { return _callbacks[size_t(code)]; }
    void onEvent(Event &event) override;

    std::array<Callback, size_t(EventCode::CANCELLED) + 1> _callbacks;
};

} // namespace cocos2d
