#pragma once

#include "uikit/base/OwnerIndex.h"
#include "uikit/event/EventCustom.h"

#include <array>

namespace cocos2d {

class EventTouch;

// Passes events to their listeners until one stops them. Listeners with a negative priority come first, then those of
// nodes, starting with the topmost node, then the other priorities. Equal ones are called in the order in which they
// were added.
//
// A callback may add and remove listeners and dispatch events. A removed listener gets no more calls. A new one starts
// with the next event. Main thread only.
class EventDispatcher : public Ref {
public:
    // Lives as long as the process.
    static EventDispatcher *getInstance();

    // The listener is called while the node is active, even if it is invisible, and is removed when the node is
    // destroyed. Both functions log an error and do nothing if the listener has been added already.
    void addEventListenerWithSceneGraphPriority(EventListener *listener, Node *node);
    void addEventListenerWithFixedPriority(EventListener *listener, int priority);
    // Uses priority 1.
    EventListenerCustom *addCustomEventListener(const std::string &eventName, EventListenerCustom::Callback callback);

    void removeEventListener(EventListener *listener);
    void removeEventListenersForTarget(Node *node);
    void removeAllEventListeners();

    // While disabled, no events are delivered.
    void setEnabled(bool enabled) { _enabled = enabled; }
    bool isEnabled() const { return _enabled; }

    void dispatchEvent(Event *event);
    // Allocates nothing if the event has no listeners.
    void dispatchCustomEvent(const std::string &eventName, void *userData = nullptr);

private:
    struct Listeners {
        WalkList<EventListener> list;
        bool unsorted = false;
        uint64_t drawOrderRevision = 0; // at the last sort
    };

    EventDispatcher() = default;

    void add(EventListener *listener, Node *node, int priority);
    Listeners &getListeners(const EventListener &listener);
    void sort(Listeners &listeners);
    void deliver(Listeners &listeners, Event &event);
    void deliver(EventListener::Type type, Event &event) { deliver(_input[size_t(type)], event); }
    void deliverTouches(EventTouch &event);
    void deliverCustom(EventCustom &event);
    void dropUnusedNames();

    bool _enabled = true;
    uint64_t _registrations = 0;
    std::array<Listeners, size_t(EventListener::Type::CUSTOM)> _input;
    std::unordered_map<std::string, Listeners> _custom;
    OwnerIndex<EventListener> _byNode;
    uint32_t _busy = 0;                     // dispatches in progress; entries of _custom are not removed meanwhile
    std::vector<std::string> _emptiedNames; // to be removed from _custom afterwards
};

} // namespace cocos2d
