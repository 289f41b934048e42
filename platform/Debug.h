#pragma once

#include <string_view>

namespace platform {

// Writes text to standard error, for somebody who watches the program from outside. Never waits: if nobody reads the
// pipe and it is full, the text is lost.
void DebugOutput(std::string_view text);

// Both are safe in a crash handler.
bool IsDebuggerAttached();
void Break(); // without a debugger, the system ends the process

} // namespace platform
