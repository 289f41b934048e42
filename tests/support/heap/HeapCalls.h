#pragma once

#include <cstddef>

namespace kivo::tests {

// How many heap allocations this thread has made so far.
extern thread_local size_t heapCalls;

} // namespace kivo::tests
