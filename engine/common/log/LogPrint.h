#pragma once

#include "engine/common/log/ILog.h"
#include "engine/common/module/GlobalInterfaces.h"

#include <cstdarg>

// The functions with which all modules write to the log:
//
//     common::LogPrint(common::LogLevel::Info, "%zu files", count);
//     common::LogError("Cannot open %s", path);
//
// Thread-safe. They do not allocate memory, and return before formatting if the level is too low. Lines are cut after
// 4095 characters, including their prefix.

// Set for each library by kivo_library(... CHANNEL n). It identifies the module that has written a line, because all
// modules are part of one program.
#ifndef KIVO_LOG_CHANNEL
#define KIVO_LOG_CHANNEL 0
#endif

namespace kivo::common {

enum class LogReport { Error, Warning, Deprecated };

namespace detail {
void Print(ILog &log, int channel, int level, const char *format, va_list arguments);
void Report(LogReport kind, int channel, const char *format, va_list arguments);
int PushTrace(int channel, const char *format, va_list arguments);
void PopTrace(int depth);
} // namespace detail

template <int channel = KIVO_LOG_CHANNEL>
[[gnu::format(printf, 2, 3)]] void LogPrint(int level, const char *format, ...) {
    ILog *log = g_interfaces.log;
    if (!log || !log->IsOn(channel, level)) return;
    va_list arguments;
    va_start(arguments, format);
    detail::Print(*log, channel, level, format, arguments);
    va_end(arguments);
}

// Errors and warnings are written with a banner above, and are passed to the scripts (game.on_error, game.on_warning).
template <int channel = KIVO_LOG_CHANNEL>
[[gnu::format(printf, 1, 2)]] void LogError(const char *format, ...) {
    va_list arguments;
    va_start(arguments, format);
    detail::Report(LogReport::Error, channel, format, arguments);
    va_end(arguments);
}

template <int channel = KIVO_LOG_CHANNEL>
[[gnu::format(printf, 1, 2)]] void LogWarning(const char *format, ...) {
    va_list arguments;
    va_start(arguments, format);
    detail::Report(LogReport::Warning, channel, format, arguments);
    va_end(arguments);
}

template <int channel = KIVO_LOG_CHANNEL>
[[gnu::format(printf, 1, 2)]] void LogDeprecated(const char *format, ...) {
    va_list arguments;
    va_start(arguments, format);
    detail::Report(LogReport::Deprecated, channel, format, arguments);
    va_end(arguments);
}

// A context that is only written if an operation inside it fails and calls DumpTraceLog before LogError:
//
//     common::TraceLogScope trace("loading model %s", path);
template <int channel>
class BasicTraceLogScope {
public:
    [[gnu::format(printf, 2, 3)]] explicit BasicTraceLogScope(const char *format, ...) {
        va_list arguments;
        va_start(arguments, format);
        depth_ = detail::PushTrace(channel, format, arguments);
        va_end(arguments);
    }
    ~BasicTraceLogScope() { detail::PopTrace(depth_); }
    BasicTraceLogScope(const BasicTraceLogScope &) = delete;
    BasicTraceLogScope &operator=(const BasicTraceLogScope &) = delete;

private:
    int depth_;
};
using TraceLogScope = BasicTraceLogScope<KIVO_LOG_CHANNEL>;

void DumpTraceLog();

// Returns false while lines are still written to the startup cache.
bool HasRealLog();

} // namespace kivo::common
