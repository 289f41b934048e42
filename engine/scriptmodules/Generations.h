#pragma once

#include "engine/script/Interpreter.h"

#include <span>

namespace kivo::python {

// What the interpreter's collector of cycles goes through, the newest objects first. It shows only the head of these.
struct Generation {
    PyGC_Head head; // of a ring, in which each object lies behind a head of its own
    int threshold, count;
};
inline std::span<Generation> GetGenerations() {
    constexpr size_t count = 3;
    return {reinterpret_cast<Generation *>(_PyGC_generation0), count};
}

} // namespace kivo::python
