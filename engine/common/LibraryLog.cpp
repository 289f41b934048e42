/*
 * Formats each message into a buffer on the stack and passes it to the installed sink, or returns
 * at once if there is none.
 */
#include "engine/common/LibraryLog.h"

#include <cstdio>

namespace kivo::common {
namespace {

struct Text {
    // Cuts long texts and still writes the final zero.
    Text(const char *format, va_list arguments) { std::vsnprintf(characters, sizeof(characters), format, arguments); }
    char characters[1024];
};

} // namespace

void LibraryLog::Error(const char *format, ...) const {
    if (!sink_) return;
    va_list arguments;
    va_start(arguments, format);
    // The buffer is gone after this statement, so a sink that keeps the text must copy it.
    sink_->Error(Text(format, arguments).characters);
    va_end(arguments);
}

void LibraryLog::Warning(const char *format, ...) const {
    if (!sink_) return;
    va_list arguments;
    va_start(arguments, format);
    sink_->Warning(Text(format, arguments).characters);
    va_end(arguments);
}

void LibraryLog::Message(int level, const char *format, ...) const {
    if (!sink_) return;
    va_list arguments;
    va_start(arguments, format);
    sink_->Log(level, Text(format, arguments).characters);
    va_end(arguments);
}

} // namespace kivo::common
