#pragma once

#include "platform/Signals.h"

#include <cstdint>
#include <span>
#include <string_view>

namespace platform {

// Custom data in the dump, which only the program's own tools understand.
struct MinidumpStream {
    uint32_t type; // above 0xFFFF
    std::string_view content;
};

// Every dump has the registers and stacks of all threads. These flags add more; others are ignored.
enum MinidumpType : uint32_t {
    WithFullMemory = 0x2,                  // may take gigabytes; left out when there is no room
    WithIndirectlyReferencedMemory = 0x40, // what the failing thread's stack points to
};

// Writes a minidump of this process for debuggers: all threads with their registers and stacks, the modules, and the
// calling thread as the one that failed. The other threads are stopped while it writes. Safe in a crash handler: it
// uses neither heap nor locks, and leaves out memory that cannot be read. One call at a time. Returns 0 or the system's
// error.
int WriteMinidump(const char *path, uint32_t type, const ExceptionPointers &exception,
                  std::span<const MinidumpStream> streams);

// A process that has crashed, and waits until this process has read it (see RunHelper).
struct FailedProcess {
    int process;
    int thread;
    uint64_t exceptionPointers; // their address in that process
};
struct DumpResult {
    enum { Written, NoProcess, NoFile, Truncated } outcome;
    int error; // the system's
};
// Writes the same dump of another process.
DumpResult WriteMinidumpOf(const FailedProcess &failed, const char *path, uint32_t type,
                           std::span<const MinidumpStream> streams);

} // namespace platform
