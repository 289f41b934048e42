#pragma once

#include "engine/script/Host.h"
#include "engine/script/Ref.h"

#include <string>

namespace kivo::python {

// Stands around what the engine runs of the scripts, so that the host notices a script that never returns. Calls nest,
// and the outermost counts. Under the interpreter's lock. Hot.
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

    const bool isMain_; // what other threads call holds up no frame
};

// The one way from the engine into a script's callable, which may meanwhile be dropped by all others. `arguments` is a
// tuple, or null for none. An empty result comes with an exception.
Ref CallScript(Ref callable, PyObject *arguments = nullptr);

// Where a script's function begins, as "game.py, line 12: " before a message. Empty for other callables.
std::string NamePlace(PyObject *callable);

} // namespace kivo::python
