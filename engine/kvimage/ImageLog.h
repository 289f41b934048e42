#pragma once

#include "engine/common/log/LibraryLog.h"

namespace kivo::image {

// Where the image library's messages go. The renderer installs an interface that forwards to the engine's log; it is
// called on every thread that reads images.
using KVImageLogInterface = common::LogInterface;

inline constinit common::LibraryLog g_log;

inline void SetImageLog(std::shared_ptr<KVImageLogInterface> sink) { g_log.Install(std::move(sink)); }
inline std::shared_ptr<KVImageLogInterface> GetImageLog() { return g_log.Get(); }

inline constexpr auto &ImageLogError = g_log.Error;
inline constexpr auto &ImageLogWarning = g_log.Warning;
inline constexpr auto &ImageLogPrint = g_log.Message;

} // namespace kivo::image
