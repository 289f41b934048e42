/*
 * Formats messages and hands them to the installed log interface. The three variadic functions
 * differ only in the method they call, which they pass to Format as a lambda.
 */
#include "engine/fx/LogInterface.h"

#include <cstdarg>
#include <cstdio>

namespace kivo::fx {
namespace {

constexpr size_t kTextSize = 1024; // the terminating zero included

std::shared_ptr<LogInterface> &InstalledLog() {
    // A local static exists from its first use, so code that logs while globals are still being
    // constructed finds a null pointer.
    static std::shared_ptr<LogInterface> log;
    return log;
}

template <class Sink>
void Format(const char *format, va_list arguments, Sink sink) {
    LogInterface *log = InstalledLog().get();
    if (!log) return;
    char text[kTextSize];
    // vsnprintf cuts long texts and still terminates them. The buffer ends with this call, so an
    // interface that keeps the text must copy it.
    std::vsnprintf(text, sizeof(text), format, arguments);
    sink(log, text);
}

} // namespace

void SetLogInterface(std::shared_ptr<LogInterface> log) { InstalledLog() = std::move(log); }
std::shared_ptr<LogInterface> GetLogInterface() { return InstalledLog(); }

void LogError(const char *format, ...) {
    va_list arguments;
    va_start(arguments, format);
    Format(format, arguments, [](LogInterface *log, const char *text) { log->Error(text); });
    va_end(arguments);
}

void LogWarning(const char *format, ...) {
    va_list arguments;
    va_start(arguments, format);
    Format(format, arguments, [](LogInterface *log, const char *text) { log->Warning(text); });
    va_end(arguments);
}

void LogMessage(int level, const char *format, ...) {
    va_list arguments;
    va_start(arguments, format);
    Format(format, arguments, [level](LogInterface *log, const char *text) { log->Log(level, text); });
    va_end(arguments);
}

} // namespace kivo::fx
