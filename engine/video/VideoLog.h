#pragma once

#include "engine/common/log/LibraryLog.h"

namespace kivo::media {

// The messages of all video code; the program installs the sink.
inline common::LibraryLog g_log;
inline constexpr auto &LogPrint = g_log.Message;
inline constexpr auto &LogWarning = g_log.Warning;
inline constexpr auto &LogError = g_log.Error;

} // namespace kivo::media
