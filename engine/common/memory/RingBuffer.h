#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace kivo::utils {

// A queue of bytes that wait to be sent to a remote tool, or to be read from it. In spite of its name, it does not wrap
// around: to make room, it moves the waiting bytes to the front. So they are always contiguous. The owner has to lock
// the queue and to limit its size.
class RingBuffer {
public:
    void Write(const void *data, size_t count);

    // Returns the waiting bytes. Valid until the next Write.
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
