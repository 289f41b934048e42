/*
 * Appends timestamped lines to one shared log file. One mutex covers opening, closing and writing,
 * and without an open file Write does nothing.
 */
#include "lanternplay/util/TraceLog.h"

#include "engine/framework/Clock.h"
#include "lanternplay/util/PlayerText.h"
#include "platform/SharedLogFile.h"

namespace kivo::lanternplay::TraceLog {

namespace {

constexpr size_t kMaxFileSize = 4 << 20, kMaxMessageLength = 2 << 20;

struct State {
    std::mutex mutex;
    platform::SharedLogFile file;
};

State &GetState() {
    // Never deleted, so static destructors can still write to the log.
    static auto &state = *new State;
    return state;
}

std::string Timestamp() {
    sys::LocalTime now;
    sys::GetLocalTime(now);
    return Format("[%4d-%02d-%02d %02d:%02d:%02d.%03d] ", now.year, now.month, now.day, now.hour, now.minute,
                  now.second, now.millisecond);
}

} // namespace

void Open(const std::string &path) {
    std::lock_guard lock(GetState().mutex);
    if (!GetState().file.IsOpen()) GetState().file.Open(path, kMaxFileSize);
}

void Close() {
    std::lock_guard lock(GetState().mutex);
    GetState().file.Close();
}

void Write(int level, const char *format, ...) {
    // Held while the line is formatted and appended, so lines from different threads keep the
    // order of their timestamps.
    std::lock_guard lock(GetState().mutex);
    if (level < kInfo || !GetState().file.IsOpen()) return;
    va_list arguments;
    va_start(arguments, format);
    // The limit of 2 MiB applies to the message alone; the timestamp and line end are added in
    // full.
    GetState().file.Append(Timestamp() + FormatList(format, arguments).substr(0, kMaxMessageLength) + "\r\n");
    va_end(arguments);
}

} // namespace kivo::lanternplay::TraceLog
