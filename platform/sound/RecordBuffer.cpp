#include "platform/sound/RecordBuffer.h"

namespace platform::sound {

void RecordBuffer::Write(std::span<const int16_t> samples) {
    std::lock_guard lock(mutex_);
    for (int16_t sample : samples) {
        ring_[next_] = sample;
        if (++next_ == ring_.size()) next_ = 0;
    }
}

void RecordBuffer::Read(uint32_t &position, std::vector<int16_t> &samples) const {
    std::lock_guard lock(mutex_);
    const auto from = ring_.begin() + size_t(position) * format_.channels % ring_.size(), to = ring_.begin() + next_;
    const bool wraps = to < from;
    samples.assign(from, wraps ? ring_.end() : to);
    if (wraps) samples.insert(samples.end(), ring_.begin(), to);
    position = uint32_t(next_ / format_.channels);
}

} // namespace platform::sound
