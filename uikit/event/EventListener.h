#pragma once

#include "uikit/base/Ref.h"
#include "uikit/base/WalkList.h"

#include <functional>
#include <string>

namespace cocos2d {

class Event;
class Node;

// Hears one kind of event once it is added to the dispatcher, which then holds it.
class EventListener : public Ref, public WalkListItem {
public:
    // Listeners of one kind are ordered among themselves; those of custom events by name.
    enum class Type { TOUCH_ONE_BY_ONE, TOUCH_ALL_AT_ONCE, KEYBOARD, MOUSE, CUSTOM };

    // One that is not enabled hears nothing.
    void setEnabled(bool enabled) { _enabled = enabled; }
    bool isEnabled() const { return _enabled; }
    bool isRegistered() const { return _serial != 0; }

protected:
    explicit EventListener(Type type, std::string eventName = {}) : _type(type), _eventName(std::move(eventName)) {}

    // An event of the listener's kind.
    virtual void hear(Event &event) = 0;

    // Calls a copy, for a callback may replace itself. An empty one answers false.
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
    Node *_node = nullptr; // null: it has a fixed priority
    uint64_t _serial = 0;  // of its registration; 0: it has none
    size_t _rank = 0;      // while its list is sorted
};

} // namespace cocos2d
