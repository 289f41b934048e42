#pragma once

#include "engine/common/log/LibraryLog.h"

namespace kivo::filesystem {

// Where the file system's messages go; it does not know the engine's log. The host sets one before it initialises a
// file system; it is called from every thread that reads files.
using KVFileSystemLogInterface = common::LogInterface;

inline constinit common::LibraryLog g_log;

inline void SetLogInterface(std::shared_ptr<KVFileSystemLogInterface> log) { g_log.Install(std::move(log)); }
inline std::shared_ptr<KVFileSystemLogInterface> GetLogInterface() { return g_log.Get(); }

inline constexpr auto &FsLogError = g_log.Error;
inline constexpr auto &FsLogWarning = g_log.Warning;
inline constexpr auto &FsLog = g_log.Message; // (level, format, ...)

} // namespace kivo::filesystem
