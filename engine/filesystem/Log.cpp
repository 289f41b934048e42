/*
 * Defines the one log object that users of Log.h share.
 */
#include "engine/filesystem/Log.h"

namespace kivo::filesystem {

common::LibraryLog g_log;

} // namespace kivo::filesystem
