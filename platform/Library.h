#pragma once

#include <string>

namespace platform {

// What the library "X.dll" exports as `symbol`. The library is libX.so, looked for beside the program first, and stays
// loaded. Null when there is no such library, or no such symbol in it.
void *FindExport(const std::string &library, const char *symbol);

using Library = void *; // null is none

// "X.dll" becomes "libX.so"; a folder before it stays.
std::string LibraryFile(const std::string &name);
// A name with a folder is loaded from there; a plain one is looked for as FindExport does, never in the current folder.
Library LoadLibrary(const std::string &name);
std::string LibraryError(); // why this thread's last load has failed
void *FindSymbol(Library library, const char *symbol);
bool FreeLibrary(Library library);
// The file from which the library or program with that function or variable was loaded; empty when there is none.
std::string LibraryPathOf(const void *address);

} // namespace platform
