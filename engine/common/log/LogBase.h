#pragma once

#include "engine/common/log/ILog.h"

namespace kivo::common {

// Base class of all logs. Handles levels, channels with their tags, and the prefix of a line. Settings must be made on
// the main thread during startup.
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
    // Returns "[12:34:56.789] M [TAG] ": the time of day, the letter of the thread, and the tag of the channel.
    std::string_view FormatPrefix(PrefixBuffer &buffer, int channel, char threadLetter) const;

private:
    // The tags including their brackets.
    static constexpr size_t kTagCapacity = 40;
    char tags_[kChannelCount][kTagCapacity] = {};
};

} // namespace kivo::common
