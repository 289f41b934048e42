#pragma once

namespace kivo::python {

// Helps to find native code that damages script objects. While it is on, each object that the interpreter's cycle
// collector keeps is looked at once a frame. The first broken one is reported as a script's exception and ends the
// search: it would be found again in every frame. Under the interpreter's lock.
void SetCycleDetection(int on);
void DetectBrokenObjects(); // for the script host

} // namespace kivo::python
