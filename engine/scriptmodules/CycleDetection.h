#pragma once

namespace kivo::python {

// Helps to find native code that damages script objects. While this is on, every object that the garbage collector
// tracks is checked once per frame. The first broken object is reported as a script exception, and turns this off,
// because it would be found again in every frame. Call under the interpreter's lock.
void SetCycleDetection(int on);
void DetectBrokenObjects(); // called by the script host in every frame

} // namespace kivo::python
