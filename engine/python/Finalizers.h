#pragma once

namespace kivo::python {

// The garbage collector runs on any thread that creates an object, and may destroy objects of the game there. After
// this call, script code that runs for destroyed objects (`__del__`, the callback of a weak reference, `finally` in a
// generator) waits for the main thread, as the destruction of engine objects does. Objects that a thread releases
// itself still end immediately, so that files are complete and locks are free. Call once, before any script runs.
void RunFinalizersOnMainThread();

} // namespace kivo::python
