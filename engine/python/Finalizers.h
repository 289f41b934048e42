#pragma once

namespace kivo::python {

// Python collects cycles on whichever thread makes an object too many. What that ends there may take a part of the game
// with it, so the script that sees to it waits for the main thread, as the engine's own objects do: a `__del__`, the
// callback of a weak reference, a generator's `finally`. What a thread drops by itself ends there at once: a file is
// whole, a lock is free. Once, before any script runs.
void EndCyclesOnMainThread();

} // namespace kivo::python
