#pragma once

namespace platform {

// Writes a line for whoever watches the program from outside: standard error here.
void DebugOutput(const char *text);

} // namespace platform
