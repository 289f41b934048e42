#include "engine/log/LogService.h"

#include "engine/common/log/ILog.h"
#include "engine/common/log/LineText.h"

namespace kivo::log {

using common::LogLevel;

void LogService::Print(int kind, int channel, const char *format, ...) {
    va_list arguments;
    va_start(arguments, format);
    PrintV(kind, channel, format, arguments);
    va_end(arguments);
}

void LogService::PrintV(int kind, int channel, const char *format, va_list arguments) {
    PrintText(kind, channel, common::LineText(format, arguments).CStr());
}

void LogService::PrintText(int kind, int channel, const char *text) {
    static constexpr int levels[] = {LogLevel::Error,   LogLevel::Error,      LogLevel::Info,
                                     LogLevel::Warning, LogLevel::FrameTrace, LogLevel::Statistics};
    log_.Write(channel, kind >= 0 && kind < int(std::size(levels)) ? levels[kind] : kind, text);
}

void LogService::SetLogLevel(int level) { log_.SetLevel(level); }

StepResult LogService::Update() {
    log_.FlushOutputs();
    return StepResult::Pending;
}

} // namespace kivo::log
