#pragma once

#include "engine/common/log/LibraryLog.h"

namespace kivo::filesystem {

// The log of the file system, which does not use the engine's log directly. The host sets an interface before it
// initializes a file system. It is called on all threads that read files.
using KVFileSystemLogInterface = common::LogInterface;

inline constinit common::LibraryLog g_log;

inline void SetLogInterface(std::shared_ptr<KVFileSystemLogInterface> log) { g_log.Install(std::move(log)); }
inline std::shared_ptr<KVFileSystemLogInterface> GetLogInterface() { return g_log.Get(); }

inline constexpr auto &FsLogError = g_log.Error;
inline constexpr auto &FsLogWarning = g_log.Warning;
inline constexpr auto &FsLog = g_log.Message; // (level, format, ...)

} // namespace kivo::filesystem
