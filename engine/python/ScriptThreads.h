#pragma once

namespace kivo::python {

// Threads that scripts start. Call everything here under the interpreter's lock.

// Starts to keep track of the threads, and gives each a stack for signals, so that a stack overflow on it is reported
// too. Call before any script imports `threading`.
void TrackThreads();

// Waits a few seconds for all threads except daemons, and then for a running import. Logs the names of the threads that
// are still running.
void WaitForThreads();

// Asks all running threads to end, as if they had called sys.exit().
void EndThreads();

// Whether any of the threads are still running. A thread that waits for ever does not notice that it should end.
bool HasThreads();

// Whether this process is a copy of the game that a script has forked. Such a copy ends where its script ends, without
// shutting down the engine, because that would wait for threads that the copy does not have.
bool IsForkedCopy();
[[noreturn]] void EndForkedCopy(int exitCode);

// Whether the game's own scripts are running: on the main thread, and not in a forked copy. Recordings only contain
// these.
bool IsGameThread();

} // namespace kivo::python
