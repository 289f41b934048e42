#pragma once

#include "engine/common/LibraryLog.h"

namespace kivo::fx {

// Where the effect library's messages go; the device installs one.
using common::LogInterface;

// Replaces the one interface of the process. Only while the device is being made: the functions below read it without a
// lock.
void SetLogInterface(std::shared_ptr<LogInterface> log);
std::shared_ptr<LogInterface> GetLogInterface();

// Silent, and not even formatted, while no interface is installed. A text is cut after 1023 characters.
[[gnu::format(printf, 1, 2)]] void LogError(const char *format, ...);
[[gnu::format(printf, 1, 2)]] void LogWarning(const char *format, ...);
[[gnu::format(printf, 2, 3)]] void LogMessage(int level, const char *format, ...);

} // namespace kivo::fx
