#include "uikit/base/Log.h"

#include "engine/common/log/LoggedLines.h"
#include "engine/framework/Format.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>

namespace cocos2d {

namespace {

constexpr size_t kMaxLineLength = 16381;

std::atomic<LogHook> g_hook = nullptr;
std::atomic<int> g_level = 0;

} // namespace

void setLogHook(LogHook hook) { g_hook = hook; }
void setLogLevel(int level) { g_level = level; }

void logWithLevel(int level, const char *format, ...) {
    const LogHook hook = g_hook;
    if (level < g_level || !hook) return;
    char text[kMaxLineLength + 1];
    va_list arguments;
    va_start(arguments, format);
    kivo::sys::FormatInto(text, sizeof text, format, arguments);
    va_end(arguments);
    hook(level, text);
}

void logOnce(int level, const char *format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::string line = kivo::sys::FormatList(format, arguments);
    va_end(arguments);
    if (kivo::common::LoggedLines::ForFiles().Add(line)) logWithLevel(level, "%s", line.c_str());
}

} // namespace cocos2d
