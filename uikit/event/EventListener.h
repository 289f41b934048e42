#pragma once

#include "uikit/base/Ref.h"
#include "uikit/base/WalkList.h"

#include <functional>
#include <string>

namespace cocos2d {

class Event;
class Node;

// Receives one kind of event after it has been added to the dispatcher, which then holds a reference to it.
class EventListener : public Ref, public WalkListItem {
public:
    // Listeners are ordered within their type, and those of custom events within the event's name.
    enum class Type { TOUCH_ONE_BY_ONE, TOUCH_ALL_AT_ONCE, KEYBOARD, MOUSE, CUSTOM };

    // A disabled listener receives nothing.
    void setEnabled(bool enabled) { _enabled = enabled; }
    bool isEnabled() const { return _enabled; }
    bool isRegistered() const { return _serial != 0; }

protected:
    explicit EventListener(Type type, std::string eventName = {}) : _type(type), _eventName(std::move(eventName)) {}

    // Called with an event of the listener's type.
    virtual void onEvent(Event &event) = 0;

    // Calls a copy, because a callback may replace itself. An empty callback returns false.
    template <class Result, class... Parameters, class... Arguments>
    static Result call(std::function<Result(Parameters...)> callback, Arguments &&...arguments) {
        return callback ? callback(std::forward<Arguments>(arguments)...) : Result();
    }

private:
    friend class EventDispatcher;

    const Type _type;
    const std::string _eventName;
    bool _enabled = true;
    int _fixedPriority = 0;
    Node *_node = nullptr; // null if the priority is fixed
    uint64_t _serial = 0;  // order of registration; 0 if not registered
    size_t _rank = 0;      // only used while sorting
};

} // namespace cocos2d
