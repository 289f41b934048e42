#pragma once

struct _object; // the interpreter's PyObject

namespace kivo::python {

class Visitor;
class Wrapper;

// Connects a native object to its script wrapper (engine/script/WeakWrapper.h). It is a member of the native object,
// and does not need the interpreter's headers. Main thread only. If there is a wrapper, call under the interpreter's
// lock.
class ScriptLink {
public:
    ScriptLink() = default;
    ScriptLink(const ScriptLink &) = delete;
    ScriptLink &operator=(const ScriptLink &) = delete;
    ~ScriptLink() { Detach(); }

    // The wrapper, as a borrowed reference. Null if there is none, or if it is being destroyed.
    _object *Get() const;
    // Marks the wrapper as dead. A native destructor that may run script code must call this first.
    void Detach();
    // While retained, the link keeps the wrapper alive, even one that is attached later. If this releases the wrapper's
    // last reference, the wrapper is detached first, and the native object continues without it. May run script code.
    void SetRetained(bool isRetained);
    // Like SetRetained(false), but runs no script code: if there was a reference, the caller has to drop it.
    [[nodiscard]] _object *Unretain();
    // Reports the reference by which the link retains the wrapper to the garbage collector. Called by the owner of the
    // native object. False if there is no such reference.
    bool ShowRetained(Visitor &visit) const;
    // Whether the link retains the wrapper, and nothing else holds it.
    bool IsOnlyHolder() const;

    // Returns a new reference to the wrapper. Null if there is none.
    [[nodiscard]] _object *Share() const;
    // Releases a reference, which may be null. May run script code.
    static void Drop(_object *reference);

private:
    friend class Wrapper;

    Wrapper *wrapper_ = nullptr;
    bool isRetained_ = false;
};

} // namespace kivo::python
