#include "engine/common/log/ILog.h"

#include "engine/common/log/LineText.h"
#include "engine/framework/Thread.h"

namespace kivo::common {

void ILog::PrintRaw(int channel, int level, const char *format, ...) {
    if (!IsOn(level)) return;
    va_list arguments;
    va_start(arguments, format);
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

void ILog::EnterCrash() { crashedThread_ = sys::CurrentThreadId(); }

bool ILog::IsInCrash() const {
    uint32_t crashed = crashedThread_.load(std::memory_order_relaxed);
    return crashed && crashed == sys::CurrentThreadId();
}

} // namespace kivo::common
