#include "engine/common/log/LogPrint.h"

#include "engine/common/log/ILogSink.h"
#include "engine/common/log/LineText.h"
#include "engine/framework/Thread.h"

namespace kivo::common {

namespace {

#define STARS_25 "*************************"
#define STARS_75 STARS_25 STARS_25 STARS_25

struct ReportForm {
    int level;
    std::string_view prefix;
    std::string_view banner;
    void (ILogSink::*post)(const char *text);
};

constexpr ReportForm kReportForms[] = {
    {LogLevel::Error, "[ERROR] ", "ERROR " STARS_75 "**\n", &ILogSink::PostError},
    {LogLevel::Warning, "[WARNING] ", "WARNING " STARS_75 "\n", &ILogSink::PostWarning},
    {LogLevel::Deprecated, "[DEPRECATED] ", "DEPRECATED " STARS_75 "\n", &ILogSink::PostDeprecated},
};

} // namespace

void detail::Print(ILog &log, int channel, int level, const char *format, va_list arguments) {
    log.Write(channel, level, LineText(format, arguments).View());
}

void detail::Report(LogReport kind, int channel, const char *format, va_list arguments) {
    ILog *log = g_interfaces.log;
    if (!log) return;
    const ReportForm &form = kReportForms[size_t(kind)];
    LineText text(form.prefix, format, arguments);
    if (kind == LogReport::Error) log->WriteRaw(channel, form.level, "\n");
    log->WriteRaw(channel, form.level, form.banner);
    log->Write(channel, form.level, text.View());
    ILogSink *sink = g_interfaces.logSink;
    if (sink && !log->IsInCrash()) (sink->*form.post)(text.CStr());
}

int detail::PushTrace(int channel, const char *format, va_list arguments) {
    ILog *log = g_interfaces.log;
    return log ? log->PushTrace(channel, LineText("[TraceLog] ", format, arguments).View()) : -1;
}

void detail::PopTrace(int depth) {
    if (ILog *log = g_interfaces.log) log->PopTrace(depth, sys::CurrentThreadId());
}

void DumpTraceLog() {
    if (ILog *log = g_interfaces.log) log->DumpTrace();
}

bool HasRealLog() {
    ILog *log = g_interfaces.log;
    return log && log->GetKind() != LogKind::StartUpCache;
}

} // namespace kivo::common
