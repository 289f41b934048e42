#pragma once

#include "engine/common/log/LibraryLog.h"

namespace kivo::dyntex {

// The dynamic textures' messages; the device installs the sink.
inline common::LibraryLog g_log;

} // namespace kivo::dyntex
