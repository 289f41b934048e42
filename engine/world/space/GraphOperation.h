#pragma once

struct _object; // the interpreter's PyObject

namespace kivo::world {

class IReachCallback;

// Brackets whatever walks or changes the graph. What could pull the ground from under it waits until the outermost one
// has ended: dropping a script's reference, and freeing a released node or scene. So anything at all may have been
// destroyed when an operation returns; a caller who goes on with his pointers opens one of his own around it.
// Main thread only. Hot: a count and a comparison.
class GraphOperation {
public:
    GraphOperation() { ++s_depth; }
    ~GraphOperation() {
        if (--s_depth == 0 && s_hasChores) RunChores();
    }
    GraphOperation(const GraphOperation &) = delete;
    GraphOperation &operator=(const GraphOperation &) = delete;

    // All run in the order of the calls; at once when no operation runs.
    static void Later(void (*chore)(void *), void *argument);
    static void ReleaseLater(_object *reference); // null is nothing
    static void ReleaseLater(IReachCallback &callback);

private:
    static void RunChores();

    static inline int s_depth = 0;
    static inline bool s_hasChores = false;
};

} // namespace kivo::world
