#pragma once

struct _object; // the interpreter's PyObject

namespace kivo::world {

class IReachCallback;

// Scope guard for code that walks or changes the scene graph. Dropping script references and freeing released nodes and
// scenes waits until the outermost operation has ended, so that nothing is destroyed under running code. When an
// operation returns, anything may have been destroyed: a caller that goes on using its pointers must open an operation
// of its own around the call.
// Main thread only. Hot path: costs a counter and a comparison.
class GraphOperation {
public:
    GraphOperation() { ++s_depth; }
    ~GraphOperation() {
        if (--s_depth == 0 && s_hasDeferredCalls) RunDeferred();
    }
    GraphOperation(const GraphOperation &) = delete;
    GraphOperation &operator=(const GraphOperation &) = delete;

    // Runs `call` when the outermost operation ends, or immediately if none is running. Calls run in the order in which
    // they were deferred.
    static void Defer(void (*call)(void *), void *argument);
    static void ReleaseLater(_object *reference); // ignores null
    static void ReleaseLater(IReachCallback &callback);

private:
    static void RunDeferred();

    static inline int s_depth = 0;
    static inline bool s_hasDeferredCalls = false;
};

} // namespace kivo::world
