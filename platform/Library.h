#pragma once

#include <string>

namespace platform {

// What the library "X.dll" exports as `symbol`. The library is libX.so, looked for beside the program first, and stays
// loaded. Null when there is no such library, or no such symbol in it.
void *FindExport(const std::string &library, const char *symbol);

} // namespace platform
