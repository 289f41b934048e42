#include "engine/rm/Log.h"

namespace kivo::rm {

common::LibraryLog g_log;

} // namespace kivo::rm
