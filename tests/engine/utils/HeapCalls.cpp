/*
 * Replaces the global operator new and delete with malloc and free, so that heapCalls counts a
 * thread's own allocation attempts, even failed ones.
 */
#include "tests/engine/utils/HeapCalls.h"

#include <cstdlib>
#include <new>

thread_local size_t kivo::tests::heapCalls;

void *operator new(size_t size) {
    ++kivo::tests::heapCalls;
    if (void *memory = std::malloc(size)) return memory;
    throw std::bad_alloc();
}

void operator delete(void *memory) noexcept { std::free(memory); }
void operator delete(void *memory, size_t) noexcept { std::free(memory); }
