#pragma once

#include "uikit/base/Ref.h"

namespace cocos2d {

class Node;

// Something that listeners hear of. It lives on the stack of whoever dispatches it: nobody keeps one.
class Event : public Ref {
public:
    // Scripts know these numbers.
    enum class Type { TOUCH = 0, KEYBOARD = 1, MOUSE = 3, CUSTOM = 6 };

    Type getType() const { return _type; }
    // No further listener hears of it; input counts as taken.
    void stopPropagation() { _stopped = true; }
    bool isStopped() const { return _stopped; }
    // The node of the listener that is being called; null for one with a fixed priority.
    Node *getCurrentTarget() const { return _currentTarget; }

protected:
    explicit Event(Type type) : _type(type) {}

private:
    friend class EventDispatcher;

    const Type _type;
    bool _stopped = false;
    Node *_currentTarget = nullptr;
};

} // namespace cocos2d
