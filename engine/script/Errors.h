#pragma once

#include "engine/script/Raise.h"

#include <string>

// What every caller of scripts does with their exceptions, and where scripts stand. Under the interpreter's lock.
namespace kivo::python {

// The log channel of what scripts print and raise.
inline constexpr int kScriptChannel = 13;

// Scripts' exceptions that the game has not been told of yet.
inline int g_scriptErrorCount = 0;

// Takes the pending exception away: writes it to the log with its stack and counts it. One that comes again and again
// is written once, and then TellRepeatedErrors tells how often it has come. SystemExit asks the game to end. False when
// there was none.
bool CheckScriptError();
// For what has no binding around it, such as an event: runs it, and does the same with what it raises.
template <class Run>
void CheckRaised(Run run) {
    try {
        run();
    } catch (const ScriptException &) {
        CheckScriptError();
    }
}
// In each frame, and at the end for all that are still counted.
enum class Repeated { Due, All };
void TellRepeatedErrors(Repeated which);
// Whether an exception becomes sys.last_value, or that stays as it is. Its lines are kept without the calls' variables.
enum class LastError { Keep, Leave };
// The newest exception that has become sys.last_value, as the interpreter tells of it; the last lines when it is long.
std::string DescribeLastError();
// Hands the pending exception to sys.excepthook, in the same way. SystemExit, also the hook's own, asks the game to
// end.
void PrintScriptError(LastError last = LastError::Keep);

// The calls that run on a thread, the innermost first: to the log, or as one text.
void LogScriptStack(PyThreadState *thread = _PyThreadState_Current);
std::string FormatScriptStack();

} // namespace kivo::python
