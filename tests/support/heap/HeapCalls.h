#pragma once

#include <cstddef>

namespace kivo::tests {

// How often this program has asked the heap for an object so far.
extern thread_local size_t heapCalls;

} // namespace kivo::tests
