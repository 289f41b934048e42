#pragma once

#include <string>

namespace platform {

// Returns what the library "X.dll" exports as `symbol`, or null if either is missing. Loads the library from libX.so,
// searches the program's folder first, and never unloads it.
void *FindExport(const std::string &library, const char *symbol);

using Library = void *; // null: none

// "X.dll" becomes "libX.so"; a folder before it stays.
std::string LibraryFile(const std::string &name);
// Loads a library. If the name has a folder, only from there. Otherwise searches like FindExport, and never in the
// current folder.
Library LoadLibrary(const std::string &name);
std::string LibraryError(); // why this thread's last load has failed
void *FindSymbol(Library library, const char *symbol);
bool FreeLibrary(Library library);
// Path of the library or program that contains a function or variable. Empty if there is none.
std::string LibraryPathOf(const void *address);

} // namespace platform
