#pragma once

#include "engine/common/log/LibraryLog.h"

namespace kivo::media {

// Receives the log messages of all video code. The process installs a log.
inline common::LibraryLog g_log;
inline constexpr auto &LogPrint = g_log.Message;
inline constexpr auto &LogWarning = g_log.Warning;
inline constexpr auto &LogError = g_log.Error;

} // namespace kivo::media
