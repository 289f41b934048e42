#pragma once

#include <stop_token>
#include <string>
#include <vector>

namespace platform {

class NamedEvent;

struct Child {
    int id = 0;    // 0: not started
    int error = 0; // the system's error, if it was not started
};
// Starts a program. The first argument is its path; an empty folder means this process's. It inherits the environment,
// and only standard input, output and error. It is reaped automatically, and may outlive this process.
Child StartChild(const std::vector<std::string> &arguments, const std::string &folder = {});
// False as soon as the process has ended, even if it has not been reaped.
bool IsProcessAlive(int id);

struct ProgramResult {
    int startError = 0; // system error, if the program could not be started
    int waitError = 0;  // system error, if its exit code is unknown
    int exitCode = 0;   // 128 + the signal's number, if a signal has ended it
    std::string output; // the beginning of its standard output and error
};
// Runs a program and waits for its end, without a shell and without input. The first argument is its path. A stop
// request ends it, together with everything that it has started. Any thread.
ProgramResult RunProgram(const std::vector<std::string> &arguments, size_t outputLimit, std::stop_token stop = {});

constexpr int kNoSuchFile = 2;
struct HelperResult {
    int startError = 0;  // system error, if the program could not be started
    bool isDone = false; // true: the event was set; false: the program ended without setting it
};
// Starts a program that may read this process's memory, and waits until it sets the event or ends. A null pointer ends
// the arguments. Safe in a crash handler.
HelperResult RunHelper(const char *const arguments[], NamedEvent &event);

// The next two functions are safe in a crash handler.
[[noreturn]] void EndProcess(int exitCode); // at once, without destructors
// Makes the system end the process after this time; 0 cancels that. For steps that may hang.
void EndProcessAfter(unsigned seconds);
// From now on, SIGTERM, SIGINT and SIGHUP end the process immediately with exit code 0, unless it was started to ignore
// them. For a last wait, in which no messages are taken.
void ExitOnTerminationSignal();

// `interrupt` is for a program that takes no messages, for example because a script hangs. The first termination signal
// only posts a Quit message. The second signal, a second or more later, calls `interrupt` in the signal handler. The
// third one ends the process immediately.
void SetInterruptHandler(void (*interrupt)());
bool IsTerminationRequested(); // by a signal; stays true once it is
bool IsInterruptRequested();   // true from the second signal on, until the program takes its Quit message

// Sets functions that are called around each fork of this process, on the thread that forks. Any may be null. The copy
// has only this thread, so it would wait forever for a lock that another thread held. It cannot release a lock of its
// own thread either, because the thread has another ID there.
struct ForkHandlers {
    void (*before)() = nullptr;
    void (*after)() = nullptr;
    void (*inChild)() = nullptr;
};
void InstallForkHandlers(const ForkHandlers &handlers);

int CurrentProcessId();
// Returns 0 if the system does not know it.
int ParentProcessId();

// Whether the program is executable and the folder is accessible.
bool CanStart(const std::string &program, const std::string &folder);
// Call before this process exits or becomes another program. Both flush all open files, and would wait for a thread
// that is blocked reading from a pipe or a terminal. Files on disk keep their locks, so that a thread can finish
// writing.
void DisablePipeLocking();
// Replaces this process with the program whose path is the first argument. The new program keeps the process ID, the
// parent and the terminal. Everything else is released before it starts: files, ports, names. Returns only on failure,
// with the system's error.
int ExecProgram(const std::vector<std::string> &arguments, const std::string &folder);

} // namespace platform
