#pragma once

namespace kivo::python {

// C_debug: the log, the remote debugger and the profiler for scripts. From here on what scripts print goes to the log.
void CreateDebugModule();

// Lines that scripts have begun and never ended go to the log as they are: all, or the calling thread's.
void EndScriptOutput();
void EndThreadOutput();

} // namespace kivo::python
