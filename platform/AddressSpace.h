#pragma once

#include <cstdint>
#include <vector>

// Memory usage of a process of the same user.
namespace platform {

inline constexpr uint64_t kMaxAddress = 0x7FFF'FFFF'FFFF; // last address of user space

struct MemoryRegion {
    enum class Kind { Private, Image, Mapped }; // not backed by a file; a program or library; another file
    uint64_t start;
    uint64_t size;
    Kind kind;
    bool isCommitted; // false: only reserved, and any access fails
};

struct AddressSpace {
    std::vector<MemoryRegion> regions; // in ascending order; the gaps are free
    uint64_t workingSet = 0;           // bytes in physical memory
    uint64_t privateUsage = 0;         // bytes not shared with other processes, in memory or swapped out
};

// Returns no regions if the process cannot be read.
AddressSpace ReadAddressSpace(int process);

} // namespace platform
