/*
 * Logs how much the memory use of the process grows between two points. The scoped object formats
 * a name, gets a monitor of that name from the utils interface and starts it. The monitor keeps
 * the use at the start and logs it again, with the difference, at the stop. Without the log
 * interface, Start and Stop do nothing.
 */
#include "engine/utils/profiling/MemMonitor.h"

#include "engine/common/log/LogPrint.h"
#include "engine/framework/Format.h"
#include "engine/framework/SystemInfo.h"
#include "engine/utils/IUtils.h"

#include <cstdio>

namespace kivo::utils {

using common::g_interfaces;
using common::LogPrint;

static constexpr int kLogLevel = 10;

static double ToMegabytes(uint64_t bytes) { return double(bytes) / (1 << 20); }

ScopedMemMonitor::ScopedMemMonitor(const char *format, ...) {
    if (!g_interfaces.utils) return;
    char name[256];
    va_list arguments;
    va_start(arguments, format);
    sys::FormatInto(name, sizeof name, format, arguments);
    va_end(arguments);
    monitor_ = g_interfaces.utils->CreateMemMonitor(name);
    if (monitor_) monitor_->Start();
}

void MemMonitor::Start() {
    if (!g_interfaces.log || isRunning_) return;
    isRunning_ = true;
    startBytes_ = sys::MemoryInfo::Instance().GetProcessMemoryUsed();
    LogPrint(kLogLevel, "[MEMORY MONITOR] %s - Start : %f (MB)", name_.c_str(), ToMegabytes(startBytes_));
}

void MemMonitor::Stop() {
    if (!g_interfaces.log || !isRunning_) return;
    isRunning_ = false;
    const uint64_t bytes = sys::MemoryInfo::Instance().GetProcessMemoryUsed();
    LogPrint(kLogLevel, "[MEMORY MONITOR] %s - Stop  : %f (MB)", name_.c_str(), ToMegabytes(bytes));
    // Memory use can fall in between, and the unsigned difference would then wrap, so 300 MB at
    // the start and 280 MB at the end count as 0.
    LogPrint(kLogLevel, "[MEMORY MONITOR] %s used %f (MB)", name_.c_str(),
             ToMegabytes(bytes > startBytes_ ? bytes - startBytes_ : 0));
}

} // namespace kivo::utils
