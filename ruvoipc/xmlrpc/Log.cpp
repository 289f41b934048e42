#include "ruvoipc/xmlrpc/Log.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>

namespace XmlRpc {

namespace {

struct DefaultLogHandler final : XmlRpcLogHandler {
    void log(int, const char *text) override { std::printf("%s\n", text); }
} s_defaultLog;

struct DefaultErrorHandler final : XmlRpcErrorHandler {
    void error(const char *text) override { std::fprintf(stderr, "%s\n", text); }
} s_defaultErrors;

std::atomic<int> s_verbosity = 0;
std::atomic<XmlRpcLogHandler *> s_log = &s_defaultLog;
std::atomic<XmlRpcErrorHandler *> s_errors = &s_defaultErrors;

} // namespace

int getVerbosity() { return s_verbosity; }
void setVerbosity(int level) { s_verbosity = level; }
XmlRpcLogHandler &getLogHandler() { return *s_log; }
void setLogHandler(XmlRpcLogHandler &handler) { s_log = &handler; }
XmlRpcErrorHandler &getErrorHandler() { return *s_errors; }
void setErrorHandler(XmlRpcErrorHandler &handler) { s_errors = &handler; }

void Log(int level, const char *format, ...) {
    if (level > s_verbosity) return;
    char text[1024];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    getLogHandler().log(level, text);
}

void Error(const char *format, ...) {
    char text[1024];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    getErrorHandler().error(text);
}

} // namespace XmlRpc
