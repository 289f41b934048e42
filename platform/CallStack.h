#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

namespace platform {

// Collects the return addresses of the calling thread's stack, starting above `frame` (a __builtin_frame_address),
// innermost first, without the first `skip`. Returns their number. It follows frame pointers, which takes about a
// nanosecond per frame, and stops early at foreign code that was compiled without them.
size_t WalkStack(const void *frame, uintptr_t *addresses, size_t count, size_t skip);

struct AddressName {
    std::string function; // empty when unknown
    std::string module;   // path of the program or library that holds the address
};

// Slow, because it reads debug information: for reports only. Thread-safe, but calls wait for each other.
AddressName FindReturnAddress(uintptr_t address);

} // namespace platform
