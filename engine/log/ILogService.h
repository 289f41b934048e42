#pragma once

#include "engine/framework/IService.h"

#include <cstdarg>

namespace kivo::log {

// Types of lines, for programs that do not use levels. Any other number is used as the level itself.
struct LineKind {
    enum : int { Fatal = 0, Error = 1, Info = 2, Warning = 3, Trace = 4, Verbose = 5 };
};

// The log as a service, published as "LogService". Texts are cut after 4095 characters.
class ILogService : public IService {
public:
    [[gnu::format(printf, 4, 5)]] virtual void Print(int kind, int channel, const char *format, ...) = 0;
    virtual void PrintV(int kind, int channel, const char *format, va_list arguments) = 0;
    virtual void PrintText(int kind, int channel, const char *text) = 0;
    virtual void SetLogLevel(int level) = 0;
};

} // namespace kivo::log
