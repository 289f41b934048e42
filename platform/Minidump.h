#pragma once

#include "platform/Signals.h"

#include <cstdint>
#include <span>
#include <string_view>

namespace platform {

// A part of the dump that only its writer and its readers understand.
struct MinidumpStream {
    uint32_t type; // above 0xFFFF
    std::string_view content;
};

// Every dump has the registers and stacks of all threads; these ask for more. Other flags are ignored.
enum MinidumpType : uint32_t {
    WithFullMemory = 0x2,                  // may take gigabytes; left out when there is no room
    WithIndirectlyReferencedMemory = 0x40, // what the failing thread's stack points to
};

// Writes this process as debuggers read it: all threads with their registers and stacks, the modules, and the calling
// thread as the one that failed. The other threads stand still meanwhile. Made for a crash handler: uses neither heap
// nor locks, and memory that can't be read is left out. One call at a time. Answers 0 or the system's error.
int WriteMinidump(const char *path, uint32_t type, const ExceptionPointers &exception,
                  std::span<const MinidumpStream> streams);

// One that waits for this process to look into it (see RunHelper).
struct FailedProcess {
    int process;
    int thread;
    uint64_t exceptionPointers; // their address there
};
struct DumpResult {
    enum { Written, NoProcess, NoFile, CutShort } outcome;
    int error; // the system's
};
// The same dump of another process.
DumpResult WriteMinidumpOf(const FailedProcess &failed, const char *path, uint32_t type,
                           std::span<const MinidumpStream> streams);

} // namespace platform
