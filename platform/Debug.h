#pragma once

namespace platform {

// Writes a line for whoever watches the program from outside: standard error here.
void DebugOutput(const char *text);

// Both work in a crash handler.
bool IsDebuggerAttached();
void Break(); // without a debugger, the system ends the process

} // namespace platform
