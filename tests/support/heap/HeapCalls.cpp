/*
 * Replaces the global operator new to count allocations per thread; the throwing form calls the
 * nothrow form, so that each request is counted once.
 */
#include "tests/support/heap/HeapCalls.h"

#include <cstdlib>
#include <new>

thread_local size_t kivo::tests::heapCalls;

void *operator new(size_t size, const std::nothrow_t &) noexcept {
    ++kivo::tests::heapCalls;
    return std::malloc(size);
}

void *operator new(size_t size) {
    if (void *memory = operator new(size, std::nothrow)) return memory;
    throw std::bad_alloc();
}

void operator delete(void *memory) noexcept { std::free(memory); }
void operator delete(void *memory, size_t) noexcept { std::free(memory); }
