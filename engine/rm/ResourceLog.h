#pragma once

#include "engine/common/log/LibraryLog.h"

namespace kivo::rm {

// Receives the log messages of the resource library. The device installs a log.
using common::LogInterface;

inline constinit common::LibraryLog g_log;

inline void SetLogInterface(std::shared_ptr<LogInterface> log) { g_log.Install(std::move(log)); }
inline std::shared_ptr<LogInterface> GetLogInterface() { return g_log.Get(); }

inline constexpr auto &LogError = g_log.Error;
inline constexpr auto &LogWarning = g_log.Warning;
inline constexpr auto &LogMessage = g_log.Message;

} // namespace kivo::rm
