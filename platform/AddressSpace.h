#pragma once

#include <cstdint>
#include <vector>

// How a process of this user uses its memory.
namespace platform {

inline constexpr uint64_t kHighestAddress = 0x7FFF'FFFF'FFFF; // that a program may use

struct MemoryRegion {
    enum class Kind { Private, Image, Mapped }; // of no file, of a program or library, of another file
    uint64_t start;
    uint64_t size;
    Kind kind;
    bool isCommitted; // else nothing may touch it: it is only reserved
};

struct AddressSpace {
    std::vector<MemoryRegion> regions; // ascending; what lies between them is free
    uint64_t workingSet = 0;           // bytes in memory
    uint64_t privateUsage = 0;         // bytes that are the process's alone, in memory or swapped out
};

// Without regions when the process cannot be read.
AddressSpace ReadAddressSpace(int process);

} // namespace platform
