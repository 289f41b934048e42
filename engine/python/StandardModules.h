#pragma once

namespace kivo::python {

// Registers the interpreter's C modules (math, time, _socket ...) as built-in modules. On this system they are separate
// files, which a game's search path does not contain. Call before the interpreter starts.
void AddStandardModules();

// Makes time.clock return the wall-clock time, as games expect, and not the processor time.
void ReplaceClock();

} // namespace kivo::python
