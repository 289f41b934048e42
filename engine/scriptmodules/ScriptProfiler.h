#pragma once

namespace kivo::python {

// The one profiler of the scripts. Starting one that runs, stopping one that does not and making a second change
// nothing.
void CreateScriptProfiler(const char *fileName);
void StartScriptProfiler();
void StopScriptProfiler();
void ReleaseScriptProfiler();

} // namespace kivo::python
