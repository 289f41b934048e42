#pragma once

#include "platform/sound/Samples.h"

#include <mutex>
#include <vector>

namespace platform::sound {

// A ring buffer that the microphone's thread fills. Read it before it is full, or samples are lost. Positions are in
// frames.
class RecordBuffer {
public:
    RecordBuffer(Format format, uint32_t frameCount) : format_(format), ring_(size_t(frameCount) * format.channels) {}

    const Format &GetFormat() const { return format_; }
    void Write(std::span<const int16_t> samples);
    // Replaces `samples` with everything that was recorded since `position`, and updates `position`.
    void Read(uint32_t &position, std::vector<int16_t> &samples) const;

private:
    const Format format_;
    mutable std::mutex mutex_; // held only while copying
    std::vector<int16_t> ring_;
    size_t next_ = 0;
};

} // namespace platform::sound
