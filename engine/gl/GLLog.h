#pragma once

#include "engine/common/log/LibraryLog.h"

namespace kivo::gl {

// Receives the messages of the OpenGL library. The primary swap chain installs a log before other threads draw.
using GLogInterface = common::LogInterface;

inline constinit common::LibraryLog g_log;

inline void SetGLLog(std::shared_ptr<GLogInterface> log) { g_log.Install(std::move(log)); }
inline std::shared_ptr<GLogInterface> GetGLLog() { return g_log.Get(); }

inline constexpr auto &GLLogError = g_log.Error;
inline constexpr auto &GLLogWarning = g_log.Warning;
inline constexpr auto &GLLogInfo = g_log.Message;

} // namespace kivo::gl
