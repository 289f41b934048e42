#include "engine/common/log/DebugPrintf.h"

#include "engine/framework/Format.h"
#include "platform/Debug.h"

#include <cstdarg>
#include <cstdio>
#include <cstring>

namespace kivo::common {

void DebugPrintf(const char *format, ...) {
    constexpr char kLineEnd[] = "\r\n";
    char line[2048 + sizeof kLineEnd];
    va_list arguments;
    va_start(arguments, format);
    sys::FormatInto(line, 2048, format, arguments);
    va_end(arguments);
    platform::DebugOutput(std::strcat(line, kLineEnd)); // in one call, so that lines of different threads do not mix
}

} // namespace kivo::common
