#pragma once

#include "engine/script/Raise.h"

#include <string>

// Handles exceptions of scripts for all code that calls scripts, and shows their call stacks. Call under the
// interpreter's lock.
namespace kivo::python {

// Log channel for the output and the exceptions of scripts.
inline constexpr int kScriptChannel = 13;

// Number of script exceptions that have not been reported to the game yet.
inline int g_scriptErrorCount = 0;

// Clears the pending exception, counts it, and writes it to the log with its stack. If the same exception keeps coming,
// it is written once, and LogRepeatedErrors later logs how often it came. SystemExit asks the game to end. False if no
// exception was pending.
bool CheckScriptError();
// Runs code that has no binding around it, such as an event handler, and handles its exceptions with CheckScriptError.
template <class Run>
void CheckRaised(Run run) {
    try {
        run();
    } catch (const ScriptException &) {
        CheckScriptError();
    }
}
// Logs how often errors were repeated. Call with Due in each frame, and with All at the end for the remaining ones.
enum class Repeated { Due, All };
void LogRepeatedErrors(Repeated which);
// Whether an exception is stored in sys.last_value, or leaves it unchanged. The stored traceback has no local
// variables, which would keep objects alive.
enum class LastError { Keep, Leave };
// Formats the exception in sys.last_value as the interpreter does. If that is long, returns only the last lines.
std::string DescribeLastError();
// Passes the pending exception to sys.excepthook. Like CheckScriptError, it logs repeated errors once. SystemExit, also
// if the hook raises it, asks the game to end.
void PrintScriptError(LastError last = LastError::Keep);

// The calls that are running on a thread, the innermost first: written to the log, or returned as text.
void LogScriptStack(PyThreadState *thread = _PyThreadState_Current);
std::string FormatScriptStack();

} // namespace kivo::python
