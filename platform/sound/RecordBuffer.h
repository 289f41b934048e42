#pragma once

#include "platform/sound/Samples.h"

#include <mutex>
#include <vector>

namespace platform::sound {

// The ring that the microphone's thread writes round. Whoever reads it comes by before it is full. Positions are
// frames.
class RecordBuffer {
public:
    RecordBuffer(Format format, uint32_t frameCount) : format_(format), ring_(size_t(frameCount) * format.channels) {}

    const Format &GetFormat() const { return format_; }
    void Write(std::span<const int16_t> samples);
    // Replaces `samples` with all that has come since that position, which it moves on.
    void Read(uint32_t &position, std::vector<int16_t> &samples) const;

private:
    const Format format_;
    mutable std::mutex mutex_; // held for a copy
    std::vector<int16_t> ring_;
    size_t next_ = 0;
};

} // namespace platform::sound
