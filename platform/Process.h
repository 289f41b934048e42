#pragma once

#include <stop_token>
#include <string>
#include <vector>

namespace platform {

class NamedEvent;

struct Child {
    int id = 0;    // 0: not started
    int error = 0; // of the system, then
};
// Starts the program whose path is the first argument in a working folder (empty: this process's), with this process's
// environment and its standard files only. It is reaped when it ends, and may outlive this process.
Child StartChild(const std::vector<std::string> &arguments, const std::string &folder = {});
// False as soon as it has ended, reaped or not.
bool IsProcessAlive(int id);

struct ProgramResult {
    int startError = 0; // of the system, when the program could not be started
    int waitError = 0;  // of the system, when its exit code could not be had
    int exitCode = 0;   // 128 and the signal's number when one has ended it
    std::string output; // the beginning of its standard output and error
};
// Runs the program whose path is the first argument to its end, without a shell and without input. A stop request ends
// it, and all that it has started. Any thread.
ProgramResult RunProgram(const std::vector<std::string> &arguments, size_t outputLimit, std::stop_token stop = {});

constexpr int kNoSuchFile = 2;
struct HelperResult {
    int startError = 0;  // of the system, when the program could not be started
    bool isDone = false; // the event came; else the program has ended without it
};
// Starts a program that looks into this process (a null pointer ends the arguments) and waits until it sets the event
// or ends. Works in a crash handler.
HelperResult RunHelper(const char *const arguments[], NamedEvent &event);

// Both work in a crash handler.
[[noreturn]] void EndProcess(int exitCode); // at once, without destructors
// Lets the system end the process after that time; 0 takes it back. For a step that may hang.
void EndProcessAfter(unsigned seconds);
// From now on SIGTERM, SIGINT and SIGHUP end the process at once, with code 0, unless it was started to ignore them.
// For a last wait in which nobody takes messages.
void EndProcessWhenTold();

// A program that takes no messages does not hear that it is told to end: whatever holds it up is interrupted by this
// function, in the signal's handler, when it is told once more after a second or later; and the next time it ends at
// once.
void InterruptWhenToldAgain(void (*interrupt)());
bool IsToldToEnd();       // by a signal; once that is so, it stays so
bool IsToBeInterrupted(); // false once it takes the end of its messages after all: what held it up has returned

// What happens around each fork of this process from now on, on the thread that forks; any may be null. A copy has no
// other thread, and waits for ever for a lock that one of them held. Nor can it leave one that its own thread held: the
// system knows that by another id there.
struct ForkSteps {
    void (*before)() = nullptr;
    void (*after)() = nullptr;
    void (*inCopy)() = nullptr;
};
void FollowForks(const ForkSteps &steps);

int OwnProcess(); // the id of this process
// The id of the process that started this one; 0 when the system does not tell.
int ParentProcess();

// Whether the system finds the program, and lets it work in that folder.
bool CanStart(const std::string &program, const std::string &folder);
// Before this process ends or becomes another program: both write what waits in its files, and would wait for a thread
// that reads from a pipe or a terminal. One that writes to the disk keeps its lock.
void LeaveReaders();
// The last act of this process: it becomes the program whose path is the first argument, with its id, its parent and
// its terminal. All else that it holds is free by then: files, ports, names. Only a failure returns: the system's
// error.
int BecomeProgram(const std::vector<std::string> &arguments, const std::string &folder);

} // namespace platform
