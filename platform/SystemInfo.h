#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace platform {

struct ProcessorFacts {
    std::string name; // as the processor reports it, including spaces
    double mhz = 0;
    unsigned count = 1; // logical processors that this process may use
};
ProcessorFacts ReadProcessorFacts();

struct SystemVersion {
    std::string name;
    uint32_t major = 0;
    uint32_t minor = 0;
    uint32_t build = 0;
};
SystemVersion ReadSystemVersion();

uint64_t ResidentMemory();  // of this process, in bytes
uint64_t InstalledMemory(); // in bytes

// Full program paths of all processes that this user may look at.
std::vector<std::string> RunningPrograms();

} // namespace platform
