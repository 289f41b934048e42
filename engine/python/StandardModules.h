#pragma once

namespace kivo::python {

// The interpreter's own C modules (math, time, _socket ...) are files of their own on this system, out of reach of a
// game's search path. This enters them as built-in modules. Before the interpreter starts.
void AddStandardModules();

// time.clock measures the wall clock, as games know it, and not processor time.
void ReplaceClock();

} // namespace kivo::python
