#pragma once

#include <memory>

namespace kivo::fx {

// Where the effect library's messages go; the device installs one.
class LogInterface {
public:
    virtual ~LogInterface() = default;
    virtual void Error(const char *text) = 0;
    virtual void Warning(const char *text) = 0;
    virtual void Log(int level, const char *text) = 0;
};

// Replaces the one interface of the process. Only while the device is being made: the functions below read it without a
// lock.
void SetLogInterface(std::shared_ptr<LogInterface> log);
std::shared_ptr<LogInterface> GetLogInterface();

// Silent, and not even formatted, while no interface is installed. A text is cut after 1023 characters.
[[gnu::format(printf, 1, 2)]] void LogError(const char *format, ...);
[[gnu::format(printf, 1, 2)]] void LogWarning(const char *format, ...);
[[gnu::format(printf, 2, 3)]] void LogMessage(int level, const char *format, ...);

} // namespace kivo::fx
