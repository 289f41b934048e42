/*
 * Pairs an event that carries a name and an untyped pointer with a listener that registers under
 * such a name and hands the event to a callback.
 */
#pragma once

#include "uikit/event/Event.h"
#include "uikit/event/EventListener.h"

namespace cocos2d {

// An event of the UI or the game, identified by its name.
class EventCustom : public Event {
public:
    explicit EventCustom(std::string eventName, void *userData = nullptr)
        : Event(Type::CUSTOM), _eventName(std::move(eventName)), _userData(userData) {}

    const std::string &getEventName() const { return _eventName; }
    // The event only stores the pointer and does not free what it points to.
    void *getUserData() const { return _userData; }

private:
    const std::string _eventName;
    void *const _userData;
};

class EventListenerCustom : public EventListener {
public:
    using Callback = std::function<void(EventCustom *)>;

    static EventListenerCustom *create(const std::string &eventName, Callback callback) {
        return makeAutoreleased<EventListenerCustom>(eventName, std::move(callback));
    }
    EventListenerCustom(const std::string &eventName, Callback callback)
        : EventListener(Type::CUSTOM, eventName), _callback(std::move(callback)) {}

private:
    void onEvent(Event &event) override {
        // The cast relies on the dispatcher, which sends only events of type CUSTOM to these
        // listeners. An empty callback is skipped.
        if (_callback) _callback(static_cast<EventCustom *>(&event));
    }

    const Callback _callback;
};

} // namespace cocos2d
