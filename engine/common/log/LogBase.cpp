#include "engine/common/log/LogBase.h"

#include "engine/framework/Clock.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <ctime>

namespace kivo::common {

namespace {

constexpr int kScriptChannel = 13;

// Formats the current time as "[12:34:56.789] ". Each thread caches the local time for the current second, because the
// time zone takes longer than the rest of the line.
size_t FormatTime(char *out) {
    using namespace std::chrono;
    thread_local struct {
        int64_t second = -1;
        char text[16];
    } last;
    int64_t now = duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
    int64_t second = now / 1000;
    if (second != last.second) {
        std::time_t time = std::time_t(second);
        std::tm local{};
        localtime_r(&time, &local);
        std::strftime(last.text, sizeof last.text, "[%H:%M:%S.", &local);
        last.second = second;
    }
    constexpr size_t untilSecond = 10;
    std::memcpy(out, last.text, untilSecond);
    int millisecond = int(now % 1000);
    out[untilSecond] = char('0' + millisecond / 100);
    out[untilSecond + 1] = char('0' + millisecond / 10 % 10);
    out[untilSecond + 2] = char('0' + millisecond % 10);
    out[untilSecond + 3] = ']';
    out[untilSecond + 4] = ' ';
    return untilSecond + 5;
}

} // namespace

void LogBase::SetChannelTag(int channel, std::string_view tag) {
    constexpr int longestTag = 31;
    if (unsigned(channel) >= kChannelCount) return;
    const char *form = channel == kScriptChannel ? "  <%.*s> " : "[%.*s] ";
    tags_[channel][0] = 0;
    if (tag.empty()) return;
    std::snprintf(tags_[channel], kTagCapacity, form, std::min(int(tag.size()), longestTag), tag.data());
}

void LogBase::EnableChannel(int channel, bool enable) {
    uint32_t bits = channel < 0 ? ~0u : 1u << (unsigned(channel) % kChannelCount);
    if (enable) {
        channelMask_.fetch_or(bits, std::memory_order_relaxed);
    } else {
        channelMask_.fetch_and(~bits, std::memory_order_relaxed);
    }
}

static size_t FormatTimeInCrash(char *out, size_t capacity) {
    sys::LocalTime now;
    sys::GetLocalTimeInCrash(now);
    return size_t(
        std::snprintf(out, capacity, "[%02d:%02d:%02d.%03d] ", now.hour, now.minute, now.second, now.millisecond));
}

std::string_view LogBase::FormatPrefix(PrefixBuffer &buffer, int channel, char threadLetter) const {
    size_t length = IsInCrash() ? FormatTimeInCrash(buffer, sizeof buffer) : FormatTime(buffer);
    buffer[length++] = threadLetter;
    buffer[length++] = ' ';
    const char *tag = tags_[unsigned(channel) % kChannelCount];
    size_t tagLength = std::strlen(tag);
    std::memcpy(buffer + length, tag, tagLength);
    length += tagLength;
    return {buffer, length};
}

} // namespace kivo::common
