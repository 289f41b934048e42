#pragma once

#include "uikit/base/Ref.h"

namespace cocos2d {

class Node;

// Something that listeners are notified of. An event lives on the stack of the function that dispatches it, so do not
// keep references to it.
class Event : public Ref {
public:
    // Scripts use these numbers.
    enum class Type { TOUCH = 0, KEYBOARD = 1, MOUSE = 3, CUSTOM = 6 };

    Type getType() const { return _type; }
    // No further listeners are called. Input counts as handled.
    void stopPropagation() { _stopped = true; }
    bool isStopped() const { return _stopped; }
    // The node of the listener that is being called. Null for a listener with a fixed priority.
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
