#pragma once

#include "engine/common/log/ILog.h"

namespace kivo::common {

// What every log does the same way: levels, channels with their tags, and the head of a line. The settings are
// made during start-up on the main thread.
class LogBase : public ILog {
public:
    void SetChannelTag(int channel, std::string_view tag) override;
    void EnableChannel(int channel, bool enable) override;
    void SetLevel(int level) override { minimumLevel_.store(level, std::memory_order_relaxed); }

protected:
    constexpr LogBase() = default;
    ~LogBase() = default;

    static constexpr size_t kPrefixCapacity = 64;
    using PrefixBuffer = char[kPrefixCapacity];
    // "[12:34:56.789] M [TAG] ": time of day, the thread's letter and the channel's tag.
    std::string_view FormatPrefix(PrefixBuffer &buffer, int channel, char threadLetter) const;

private:
    // The tag as it stands in a line, brackets included.
    static constexpr size_t kTagCapacity = 40;
    char tags_[kChannelCount][kTagCapacity] = {};
};

} // namespace kivo::common
