#pragma once

#include "engine/common/log/LibraryLog.h"

namespace kivo::ruvolive {

// Silent until the module installs the sink.
inline common::LibraryLog g_log;
inline constexpr auto &LogText = g_log.Message;
inline constexpr auto &LogWarningText = g_log.Warning;
inline constexpr auto &LogErrorText = g_log.Error;

} // namespace kivo::ruvolive
