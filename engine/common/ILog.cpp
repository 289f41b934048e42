/*
 * Formats printf arguments into one line and passes it on, but only after the level check, so that
 * disabled messages cost no formatting.
 */
#include "engine/common/ILog.h"

#include "engine/common/LineText.h"

namespace kivo::common {

void ILog::PrintRaw(int channel, int level, const char *format, ...) {
    if (!IsOn(level)) return;
    va_list arguments;
    va_start(arguments, format);
    // The LineText is a temporary, so the view ends with this statement.
    WriteRaw(channel, level, LineText(format, arguments).View());
    va_end(arguments);
}

void ILog::Printf(int channel, int level, const char *format, ...) {
    if (!IsOn(channel, level)) return;
    va_list arguments;
    va_start(arguments, format);
    Write(channel, level, LineText(format, arguments).View());
    va_end(arguments);
}

} // namespace kivo::common
