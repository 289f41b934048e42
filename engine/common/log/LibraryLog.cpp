#include "engine/common/log/LibraryLog.h"

#include "engine/framework/Format.h"

#include <cstdarg>
#include <cstdio>

namespace kivo::common {
namespace {

struct Text {
    Text(const char *format, va_list arguments) { sys::FormatInto(characters, sizeof(characters), format, arguments); }
    char characters[1024];
};

} // namespace

void LibraryLog::ErrorFunction::operator()(const char *format, ...) const {
    if (!sink) return;
    va_list arguments;
    va_start(arguments, format);
    sink->Error(Text(format, arguments).characters);
    va_end(arguments);
}

void LibraryLog::WarningFunction::operator()(const char *format, ...) const {
    if (!sink) return;
    va_list arguments;
    va_start(arguments, format);
    sink->Warning(Text(format, arguments).characters);
    va_end(arguments);
}

void LibraryLog::MessageFunction::operator()(int level, const char *format, ...) const {
    if (!sink) return;
    va_list arguments;
    va_start(arguments, format);
    sink->Log(level, Text(format, arguments).characters);
    va_end(arguments);
}

} // namespace kivo::common
