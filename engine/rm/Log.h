#pragma once

#include "engine/common/LibraryLog.h"

namespace kivo::rm {

using common::LogInterface;

// The resource library's messages; the device installs the sink.
extern common::LibraryLog g_log;

} // namespace kivo::rm
