#pragma once

#include "engine/common/LibraryLog.h"

namespace kivo::filesystem {

// Where the file system's messages go; it does not know the engine's log. The host installs an interface before it
// initialises a file system; that one is called from every thread that reads files.
extern common::LibraryLog g_log;

} // namespace kivo::filesystem
