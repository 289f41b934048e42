#pragma once

#include <string>

namespace kivo::python {

// "menu.py, line 12: " while this thread runs a script, else nothing. Any thread may call.
std::string GetAuthorsPlace();

// For a call that goes on in spite of its author's mistake: a name that nothing has, a number out of range. The log
// gets a warning with the running script's file and line, once for each line and text. Under the interpreter's lock;
// runs no script code.
[[gnu::format(printf, 1, 2)]] void WarnAuthor(const char *format, ...);

} // namespace kivo::python
