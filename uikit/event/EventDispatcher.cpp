/*
 * Keeps listeners in one list per input type and one per custom event name, and calls them in
 * order when an event is dispatched. Adding a listener only appends it and marks its list as
 * unsorted; the list is sorted just before a delivery, when the drawing order is known. Listeners
 * of nodes are also indexed in _byNode, which has to match the lists. Callbacks may add, remove
 * and dispatch: _busy counts the nested dispatches, and lists of unused names are erased only when
 * it is back at zero.
 */
#include "uikit/event/EventDispatcher.h"

#include "uikit/base/Log.h"
#include "uikit/event/EventTouch.h"
#include "uikit/node/Node.h"

namespace cocos2d {

EventDispatcher *EventDispatcher::getInstance() {
    static EventDispatcher *const dispatcher = new EventDispatcher;
    return dispatcher;
}

// --- Listeners

void EventDispatcher::addEventListenerWithSceneGraphPriority(EventListener *listener, Node *node) {
    if (node) add(listener, node, 0);
}

void EventDispatcher::addEventListenerWithFixedPriority(EventListener *listener, int priority) {
    add(listener, nullptr, priority);
}

EventListenerCustom *EventDispatcher::addCustomEventListener(const std::string &eventName,
                                                             EventListenerCustom::Callback callback) {
    EventListenerCustom *listener = EventListenerCustom::create(eventName, std::move(callback));
    // Priority 1 places the listener after those of nodes, which are sorted as priority 0.
    addEventListenerWithFixedPriority(listener, 1);
    return listener;
}

void EventDispatcher::add(EventListener *listener, Node *node, int priority) {
    if (!listener) return;
    if (listener->isRegistered())
        return logWithLevel(kLogError, "cocos2d: EventDispatcher: the listener has been added already");
    listener->_serial = ++_registrations;
    listener->_fixedPriority = priority;
    listener->_node = node;
    Listeners &listeners = getListeners(*listener);
    // If the list is being walked, the new listener is not called in that walk, which ends at the
    // old size.
    listeners.list.add(listener);
    listeners.unsorted = true;
    if (!node) return;
    _byNode.add(node, listener);
    node->_hasHadListeners = true;
}

EventDispatcher::Listeners &EventDispatcher::getListeners(const EventListener &listener) {
    return listener._type == EventListener::Type::CUSTOM ? _custom[listener._eventName]
                                                         : _input[size_t(listener._type)];
}

void EventDispatcher::removeEventListener(EventListener *listener) {
    if (!listener || !listener->isRegistered()) return;
    const RefPtr held(listener); // released last, together with what its callbacks own
    _byNode.remove(std::exchange(listener->_node, nullptr), listener);
    listener->_serial = 0;
    Listeners &listeners = getListeners(*listener);
    listeners.list.remove(listener);
    // The name is only noted here, because a delivery further up the stack may still be walking
    // this list.
    if (listener->_type == EventListener::Type::CUSTOM && listeners.list.empty())
        _emptiedNames.push_back(listener->_eventName);
    dropUnusedNames();
}

void EventDispatcher::removeEventListenersForTarget(Node *node) {
    _byNode.drain(node, [this](EventListener *listener) { removeEventListener(listener); });
}

void EventDispatcher::removeAllEventListeners() {
    // Works on a copy that holds references, because each removal changes the lists and may erase
    // entries of _custom.
    std::vector<RefPtr<EventListener>> all;
    for (const Listeners &listeners : _input) all.insert(all.end(), listeners.list.begin(), listeners.list.end());
    for (const auto &[name, listeners] : _custom) all.insert(all.end(), listeners.list.begin(), listeners.list.end());
    for (EventListener *listener : all) removeEventListener(listener);
}

// A game may use a new event name for each of its objects, so unused names must not pile up.
void EventDispatcher::dropUnusedNames() {
    // deliver keeps a reference to a list inside _custom while callbacks run, so erasing the entry
    // now would destroy a list in use.
    if (_busy) return;
    for (const std::string &name : _emptiedNames)
        if (auto found = _custom.find(name); found != _custom.end() && found->second.list.empty()) _custom.erase(found);
    _emptiedNames.clear();
}

// --- Order of the listeners

void EventDispatcher::sort(Listeners &listeners) {
    // The list refuses to be sorted during a walk. `unsorted` stays set, so a later delivery
    // outside the walk sorts it.
    if (listeners.list.isWalked()) return;
    if (!listeners.unsorted && listeners.drawOrderRevision == Node::getDrawOrderRevision()) return;
    listeners.unsorted = false;
    listeners.drawOrderRevision = Node::getDrawOrderRevision();
    if (listeners.list.size() < 2) return;

    // Finding a node's position in the drawing order is expensive, so rank the listeners of nodes first.
    std::vector<std::tuple<float, Node::DrawOrder, uint64_t, EventListener *>> ofNodes;
    // Sorted in descending order, so the node drawn last comes first. The serial is inverted to
    // let the older listener win a tie: of serials 3 and 5, ~3 is the larger.
    for (EventListener *listener : listeners.list)
        if (const Node *node = listener->_node)
            ofNodes.emplace_back(node->getGlobalZOrder(), node->getDrawOrder(), ~listener->_serial, listener);
    std::ranges::sort(ofNodes, std::greater());
    for (size_t rank = 0; rank < ofNodes.size(); ++rank) std::get<EventListener *>(ofNodes[rank])->_rank = rank;

    // Lower priorities come first, and at 0 the listeners of nodes precede the fixed ones.
    // Priorities -1, 0 and 1 plus a node's listener give the order -1, node, 0, 1. Equal fixed
    // priorities keep the order of registration.
    auto key = [](const EventListener *listener) {
        return std::tuple(listener->_fixedPriority, !listener->_node,
                          listener->_node ? listener->_rank : listener->_serial);
    };
    listeners.list.sort([&](const EventListener *a, const EventListener *b) { return key(a) < key(b); });
}

// --- Events

void EventDispatcher::dispatchEvent(Event *event) {
    if (!event || !_enabled) return;
    const RefPtr held(event);
    ++_busy;
    switch (event->getType()) {
    case Event::Type::TOUCH:
        deliverTouches(static_cast<EventTouch &>(*event));
        break;
    case Event::Type::KEYBOARD:
        deliver(EventListener::Type::KEYBOARD, *event);
        break;
    case Event::Type::MOUSE:
        deliver(EventListener::Type::MOUSE, *event);
        break;
    case Event::Type::CUSTOM:
        deliverCustom(static_cast<EventCustom &>(*event));
        break;
    }
    --_busy;
    dropUnusedNames();
}

void EventDispatcher::dispatchCustomEvent(const std::string &eventName, void *userData) {
    // Without an entry for the name there is nobody to call, so no event is built.
    if (!_custom.contains(eventName)) return;
    EventCustom event(eventName, userData);
    dispatchEvent(&event);
}

void EventDispatcher::deliver(Listeners &listeners, Event &event) {
    sort(listeners);
    Node *const outerTarget = event._currentTarget; // a callback may dispatch its own event again
    listeners.list.walk([&](EventListener *listener) {
        if (!listener->isEnabled() || (listener->_node && !listener->_node->isActive())) return false;
        // Keeps the node alive until the callback returns, even if the callback removes the
        // listener or the node.
        const RefPtr node(listener->_node);
        event._currentTarget = node;
        listener->onEvent(event);
        event._currentTarget = outerTarget;
        return event.isStopped();
    });
}

void EventDispatcher::deliverTouches(EventTouch &event) {
    const std::vector<Touch *> outerTouches = std::move(event._currentTouches);
    bool anyStopped = false;
    std::vector<Touch *> unstopped;
    for (Touch *touch : event._touches) {
        event._currentTouches = {touch};
        deliver(EventListener::Type::TOUCH_ONE_BY_ONE, event);
        // Resets the flag, so that stopping one touch does not keep the next from being delivered.
        // If B of the touches A, B and C is stopped, the listeners for all touches at once get A
        // and C.
        if (std::exchange(event._stopped, false))
            anyStopped = true;
        else
            unstopped.push_back(touch);
    }
    event._currentTouches = std::move(unstopped);
    if (!event._currentTouches.empty()) deliver(EventListener::Type::TOUCH_ALL_AT_ONCE, event);
    event._currentTouches = outerTouches;
    // The second delivery may have set the flag as well. The event ends up stopped if either pass
    // was stopped, even for a single touch.
    event._stopped |= anyStopped;
}

void EventDispatcher::deliverCustom(EventCustom &event) {
    // Uses find and not [], so that dispatching a name without listeners adds no entry.
    if (const auto found = _custom.find(event.getEventName()); found != _custom.end()) deliver(found->second, event);
}

} // namespace cocos2d
