/*
 * Formats printf-style messages and passes them to the installed log. Each logging function
 * returns before any formatting if no log is set.
 */
#include "engine/gl/GLLog.h"

#include <cstdarg>
#include <cstdio>
#include <utility>

namespace kivo::gl {

namespace {

std::shared_ptr<GLogInterface> s_log;

class Message {
public:
    // vsnprintf cuts longer messages to 1023 characters and always adds the terminator.
    Message(const char *format, va_list arguments) { std::vsnprintf(text_, sizeof text_, format, arguments); }
    operator const char *() const { return text_; }

private:
    char text_[1024];
};

} // namespace

void SetGLLog(std::shared_ptr<GLogInterface> log) { s_log = std::move(log); }
std::shared_ptr<GLogInterface> GetGLLog() { return s_log; }

void GLLogError(const char *format, ...) {
    if (!s_log) return;
    va_list arguments;
    va_start(arguments, format);
    // The temporary Message lives until the call returns, so the log must not keep the pointer.
    s_log->Error(Message(format, arguments));
    va_end(arguments);
}

void GLLogWarning(const char *format, ...) {
    if (!s_log) return;
    va_list arguments;
    va_start(arguments, format);
    s_log->Warning(Message(format, arguments));
    va_end(arguments);
}

void GLLogInfo(int level, const char *format, ...) {
    if (!s_log) return;
    va_list arguments;
    va_start(arguments, format);
    s_log->Info(level, Message(format, arguments));
    va_end(arguments);
}

} // namespace kivo::gl
