#pragma once

#include "engine/common/CriticalSection.h"
#include "engine/common/SharedString.h"
#include "engine/script/Interpreter.h"

#include <optional>
#include <vector>

namespace kivo::python {

class Python;

// What looks into the scripts from outside while they run: the lines that a developer types, the remote debugger, the
// profiler, and the stack of a script that hangs.
class ScriptDebugging {
public:
    explicit ScriptDebugging(Python &host) : host_(host) {}

    void AddInput(const common::SharedString &line); // any thread
    // Every frame: what has been typed, and what the debugger asks.
    void RunInput();

    // What is not immediate waits for FollowProfiling, in the next frame.
    void SetProfiling(bool run, bool immediate);
    void FollowProfiling();

    // Of the thread that runs the game's scripts; any thread may ask, and in a crash hears of itself.
    void DumpStack(PyThreadState &scripts);

private:
    void LogOtherThreads(const PyThreadState &scripts);

    Python &host_;
    std::optional<bool> wantedProfiling_;
    common::CriticalSection inputLock_;
    std::vector<common::SharedString> input_;
};

} // namespace kivo::python
