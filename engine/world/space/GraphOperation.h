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
        if (--s_depth == 0 && s_hasChores) RunChores();
    }
    GraphOperation(const GraphOperation &) = delete;
    GraphOperation &operator=(const GraphOperation &) = delete;

    // Calls `chore` when the outermost operation ends, or immediately if none is running. Chores run in the order of
    // the calls.
    static void Later(void (*chore)(void *), void *argument);
    static void ReleaseLater(_object *reference); // ignores null
    static void ReleaseLater(IReachCallback &callback);

private:
    static void RunChores();

    static inline int s_depth = 0;
    static inline bool s_hasChores = false;
};

} // namespace kivo::world
