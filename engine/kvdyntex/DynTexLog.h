#pragma once

#include "engine/common/log/LibraryLog.h"

namespace kivo::dyntex {

// Receives the log messages of dynamic textures. The device installs a log.
inline common::LibraryLog g_log;

} // namespace kivo::dyntex
