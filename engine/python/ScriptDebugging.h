#pragma once

#include "engine/common/CriticalSection.h"
#include "engine/common/SharedString.h"
#include "engine/script/Interpreter.h"

#include <optional>
#include <vector>

namespace kivo::python {

class Python;

// Debugging of running scripts: lines that a developer enters, the remote debugger, the profiler, and the stack of a
// script that hangs.
class ScriptDebugging {
public:
    explicit ScriptDebugging(Python &host) : host_(host) {}

    void AddInput(const common::SharedString &line); // thread-safe
    // Call every frame. Runs the lines that were entered, and handles the debugger's requests.
    void RunInput();

    // If `immediate` is false, the change waits for ApplyProfiling in the next frame.
    void SetProfiling(bool run, bool immediate);
    void ApplyProfiling();

    // Logs the stack of the thread that runs the game's scripts, or, in a crash, of the calling thread. Thread-safe.
    void DumpStack(PyThreadState &scripts);

private:
    void LogOtherThreads(const PyThreadState &scripts);

    Python &host_;
    std::optional<bool> wantedProfiling_;
    common::CriticalSection inputLock_;
    std::vector<common::SharedString> input_;
};

} // namespace kivo::python
