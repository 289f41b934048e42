#pragma once

namespace kivo::python {

// C_debug: the log, the remote debugger and the profiler for scripts. From here on what scripts print goes to the log.
void CreateDebugModule();

// A line that scripts have begun and never ended goes to the log as it is.
void EndScriptOutput();

} // namespace kivo::python
