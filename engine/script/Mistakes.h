#pragma once

#include <string>

namespace kivo::python {

// Returns the line of the script that is running on this thread, as a prefix for messages: "menu.py, line 12: ". Empty
// if there is none. Thread-safe.
std::string GetScriptLocation();

// Logs a warning about a mistake in a script after which the call can continue, such as an unknown name or a number out
// of range. Adds the script's file and line, and logs each text only once for each line. Call under the interpreter's
// lock. Runs no script code.
[[gnu::format(printf, 1, 2)]] void WarnAuthor(const char *format, ...);

} // namespace kivo::python
