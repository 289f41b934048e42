#pragma once

#include <string_view>

namespace platform {

// Writes a line for whoever watches the program from outside: standard error here. What a pipe that nobody reads has no
// room for is lost: the program never waits for it.
void DebugOutput(std::string_view text);

// Both work in a crash handler.
bool IsDebuggerAttached();
void Break(); // without a debugger, the system ends the process

} // namespace platform
