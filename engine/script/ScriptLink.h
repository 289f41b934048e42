#pragma once

struct _object; // the interpreter's PyObject

namespace kivo::python {

class Visitor;
class Wrapper;

// The native object's end of the tie to its script wrapper (engine/script/Mortal.h): a member of the native object,
// which needs none of the interpreter's headers for it. Main thread; with a wrapper, under the interpreter's lock.
class ScriptLink {
public:
    ScriptLink() = default;
    ScriptLink(const ScriptLink &) = delete;
    ScriptLink &operator=(const ScriptLink &) = delete;
    ~ScriptLink() { Detach(); }

    // The wrapper, borrowed; null without one, and for one that is on its way out.
    _object *Get() const;
    // The wrapper is dead from here on. A native destructor that may run script code calls this first.
    void Detach();
    // While retained, the link keeps the wrapper alive, also one that is attached later. When that was the last
    // reference the wrapper is detached before it goes: the native object lives on without one. May run script code.
    void SetRetained(bool isRetained);
    // As SetRetained(false), but no script code runs: the reference, if there was one, is the caller's to drop.
    [[nodiscard]] _object *Unretain();
    // Shows the collector of cycles the reference by which it retains the wrapper: for whoever owns the native object.
    // False when there is none.
    bool ShowRetained(Visitor &visit) const;
    // It retains the wrapper, and nobody else holds it.
    bool IsOnlyHolder() const;

    // A new reference on the wrapper; null without one.
    [[nodiscard]] _object *Share() const;
    // Null is nothing. May run script code.
    static void Drop(_object *reference);

private:
    friend class Wrapper;

    Wrapper *wrapper_ = nullptr;
    bool isRetained_ = false;
};

} // namespace kivo::python
