#pragma once

#include "uikit/base/OwnerIndex.h"
#include "uikit/event/EventCustom.h"

#include <array>

namespace cocos2d {

class EventTouch;

// Hands events to their listeners until one stops them: first those with a negative priority, then those of nodes from
// the topmost down, then the other priorities. Equals hear in the order in which they were added.
//
// A callback may add and remove listeners and dispatch events. A listener that is removed hears no more, and one that
// is added begins with the next event. Main thread only.
class EventDispatcher : public Ref {
public:
    // Lives as long as the process.
    static EventDispatcher *getInstance();

    // It hears while the node is active, seen or not, and goes with it. Both refuse, with a line in the log, a listener
    // that has been added already.
    void addEventListenerWithSceneGraphPriority(EventListener *listener, Node *node);
    void addEventListenerWithFixedPriority(EventListener *listener, int priority);
    // With the priority 1.
    EventListenerCustom *addCustomEventListener(const std::string &eventName, EventListenerCustom::Callback callback);

    void removeEventListener(EventListener *listener);
    void removeEventListenersForTarget(Node *node);
    void removeAllEventListeners();

    // While it is off, no event reaches anybody.
    void setEnabled(bool enabled) { _enabled = enabled; }
    bool isEnabled() const { return _enabled; }

    void dispatchEvent(Event *event);
    // Allocates nothing while nobody listens for the name.
    void dispatchCustomEvent(const std::string &eventName, void *userData = nullptr);

private:
    struct Listeners {
        WalkList<EventListener> list;
        bool unsorted = false;
        uint64_t drawOrderRevision = 0; // of the last sorting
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
    uint32_t _busy = 0;                     // calls in progress that may call out; the map's entries stay meanwhile
    std::vector<std::string> _emptiedNames; // to be dropped from the map afterwards
};

} // namespace cocos2d
