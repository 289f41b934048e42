#pragma once

namespace kivo::python {

// Creates the module profiling: the engine's measurements for scripts.
void CreateProfilingModule();

} // namespace kivo::python
