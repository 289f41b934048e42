#pragma once

namespace kivo::python {

// Creates the module C_debug: the log, the remote debugger and the profiler for scripts. Also redirects the output of
// scripts to the log.
void CreateDebugModule();

// Write lines that scripts have begun but not ended to the log: those of all threads, or of the calling thread.
void EndScriptOutput();
void EndThreadOutput();

} // namespace kivo::python
