#pragma once

#include "engine/common/log/LibraryLog.h"

namespace kivo::image {

// The log of the image library. The renderer installs an interface that forwards messages to the engine's log. It is
// called on all threads that read images.
using KVImageLogInterface = common::LogInterface;

inline constinit common::LibraryLog g_log;

inline void SetImageLog(std::shared_ptr<KVImageLogInterface> sink) { g_log.Install(std::move(sink)); }
inline std::shared_ptr<KVImageLogInterface> GetImageLog() { return g_log.Get(); }

inline constexpr auto &ImageLogError = g_log.Error;
inline constexpr auto &ImageLogWarning = g_log.Warning;
inline constexpr auto &ImageLogPrint = g_log.Message;

} // namespace kivo::image
