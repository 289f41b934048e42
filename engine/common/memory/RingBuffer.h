#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace kivo::utils {

// The bytes that wait to be sent to a remote tool, or to be read from it. They lie in one piece: room is won back by
// moving them to the front. Whoever owns the queue guards it and bounds its size.
class RingBuffer {
public:
    void Write(const void *data, size_t count);

    // The waiting bytes, valid until the next Write.
    std::span<const uint8_t> Unread() const { return {storage_.data() + read_, fill_ - read_}; }
    size_t Size() const { return fill_ - read_; }
    void Consume(size_t count); // at most Size()
    void Clear() { read_ = fill_ = 0; }

    size_t Capacity() const { return storage_.size(); }

private:
    std::vector<uint8_t> storage_;
    size_t read_ = 0; // 0 <= read_ <= fill_ <= capacity
    size_t fill_ = 0;
};

} // namespace kivo::utils
