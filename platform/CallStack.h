#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

namespace platform {

// Return addresses above a stack frame of the calling thread (__builtin_frame_address), innermost first, without the
// first `skip`. Follows frame pointers, so it costs about a nanosecond a frame, and ends early where foreign code keeps
// none. Answers how many were found.
size_t WalkStack(const void *frame, uintptr_t *addresses, size_t count, size_t skip);

struct AddressName {
    std::string function; // empty when unknown
    std::string module;   // path of the program or library that holds the address
};

// Reads debug information: for reports only. Any thread may call; one at a time is served.
AddressName FindReturnAddress(uintptr_t address);

} // namespace platform
