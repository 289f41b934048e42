#pragma once

namespace kivo::python {

// profiling: what the engine measures, for scripts.
void CreateProfilingModule();

} // namespace kivo::python
