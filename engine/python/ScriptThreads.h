#pragma once

namespace kivo::python {

// The threads that scripts start. All under the interpreter's lock.

// From here on they are known, and get a stack for signals, so that an overflow of their own is reported too. Before
// any script imports `threading`.
void FollowThreads();

// Waits some seconds for all but the daemons, and for a module that one of these imports. Whoever then still runs is
// named in the log.
void WaitForThreads();

// Tells all that still run to end, as if they had called sys.exit().
void EndThreads();

// Whether some are left. One that waits for something that never comes does not hear that it is to end.
bool HasThreads();

// A copy of the process that a script has forked off ends where its script does. Nothing of the engine is shut down in
// it, for that would wait for threads that it does not have.
bool IsForkedCopy();
[[noreturn]] void EndForkedCopy(int exitCode);

// Whether the script that runs is the game itself: on the main thread, and in no copy. A recording knows no other.
bool IsGameThread();

} // namespace kivo::python
