#pragma once

#include "engine/script/Host.h"
#include "engine/script/Ref.h"

#include <string>

namespace kivo::python {

// Put one on the stack around each call from the engine into scripts, so that the host notices a script that never
// returns. Calls may be nested; only the outermost one counts. Under the interpreter's lock. Hot path.
class [[nodiscard]] ScriptCall {
public:
    ScriptCall() : isMain_(IsMainThread()) {
        if (isMain_ && s_depth++ == 0 && g_hostHooks.beginCall) g_hostHooks.beginCall();
    }
    ~ScriptCall() {
        if (isMain_ && --s_depth == 0 && g_hostHooks.endCall) g_hostHooks.endCall();
    }
    ScriptCall(const ScriptCall &) = delete;
    ScriptCall &operator=(const ScriptCall &) = delete;

private:
    static inline int s_depth = 0;

    const bool isMain_; // calls on other threads do not delay frames
};

// Calls a script's callable, and keeps it alive during the call. All calls from the engine into scripts use this
// function. `arguments` is a tuple, or null for none. If the result is empty, an exception is set.
Ref CallScript(Ref callable, PyObject *arguments = nullptr);

// Returns the line where a script's function begins, as a prefix for messages: "game.py, line 12: ". Empty for other
// callables.
std::string NamePlace(PyObject *callable);

} // namespace kivo::python
