#include "engine/common/memory/RingBuffer.h"

#include <algorithm>
#include <cstring>

namespace kivo::utils {

void RingBuffer::Write(const void *data, size_t count) {
    if (count == 0) return;
    if (storage_.size() - fill_ < count) {
        if (read_ > 0) std::memmove(storage_.data(), storage_.data() + read_, fill_ - read_);
        fill_ -= read_;
        read_ = 0;
        storage_.resize(std::max(storage_.size(), fill_ + count));
    }
    std::memcpy(storage_.data() + fill_, data, count);
    fill_ += count;
}

void RingBuffer::Consume(size_t count) { read_ += std::min(count, Size()); }

} // namespace kivo::utils
