#pragma once

#include "engine/script/Interpreter.h"

#include <span>

namespace kivo::python {

// A generation of the garbage collector, as the interpreter defines it internally: its headers only declare the head of
// the first one. GetGenerations begins with the newest objects.
struct Generation {
    PyGC_Head head; // of a ring; each object is in memory right behind its own head
    int threshold, count;
};
inline std::span<Generation> GetGenerations() {
    constexpr size_t count = 3;
    return {reinterpret_cast<Generation *>(_PyGC_generation0), count};
}

} // namespace kivo::python
