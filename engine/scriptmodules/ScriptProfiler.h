#pragma once

namespace kivo::python {

// The script profiler, of which there is only one. Creating it twice, starting it twice, or stopping it when it is not
// running has no effect.
void CreateScriptProfiler(const char *fileName);
void StartScriptProfiler();
void StopScriptProfiler();
void ReleaseScriptProfiler();

} // namespace kivo::python
