#include "lanternplay/util/TraceLog.h"

#include "lanternplay/util/PlayerText.h"
#include "platform/SharedLogFile.h"

#include <ctime>

namespace kivo::lanternplay::TraceLog {

namespace {

constexpr size_t kLargestFile = 4 << 20, kLongestMessage = 2 << 20;

struct State {
    std::mutex mutex;
    platform::SharedLogFile file;
};

State &GetState() {
    static auto &state = *new State;
    return state;
}

std::string Timestamp() {
    using namespace std::chrono;
    const auto now = system_clock::now();
    const std::time_t second = system_clock::to_time_t(now);
    std::tm local{};
    localtime_r(&second, &local);
    return Format("[%4d-%02d-%02d %02d:%02d:%02d.%03d] ", local.tm_year + 1900, local.tm_mon + 1, local.tm_mday,
                  local.tm_hour, local.tm_min, local.tm_sec, int(now.time_since_epoch() / 1ms % 1000));
}

} // namespace

void Open(const std::string &path) {
    std::lock_guard lock(GetState().mutex);
    if (!GetState().file.IsOpen()) GetState().file.Open(path, kLargestFile);
}

void Close() {
    std::lock_guard lock(GetState().mutex);
    GetState().file.Close();
}

void Write(int level, const char *format, ...) {
    std::lock_guard lock(GetState().mutex);
    if (level < kInfo || !GetState().file.IsOpen()) return;
    va_list arguments;
    va_start(arguments, format);
    GetState().file.Append(Timestamp() + FormatList(format, arguments).substr(0, kLongestMessage) + "\r\n");
    va_end(arguments);
}

} // namespace kivo::lanternplay::TraceLog
