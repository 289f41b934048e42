#pragma once

#include <cstdint>
#include <cstring>
#include <span>
#include <vector>

namespace kivo::qel::network {

// Received bytes that have not been read yet, in one piece. Never grows.
class NetBuffer {
public:
    explicit NetBuffer(size_t capacity) : data_(capacity) {}

    void Reset() { begin_ = end_ = 0; }
    std::span<uint8_t> Unread() { return std::span(data_).subspan(begin_, end_ - begin_); }
    // The consumed bytes stay in place until the next MakeRoom.
    void Consume(size_t count) { begin_ += count; }

    // Returns the room for new bytes. Moves the unread bytes to the front.
    std::span<uint8_t> MakeRoom() {
        if (begin_) std::memmove(data_.data(), data_.data() + begin_, end_ - begin_);
        end_ -= begin_;
        begin_ = 0;
        return std::span(data_).subspan(end_);
    }
    void Commit(size_t count) { end_ += count; }

private:
    std::vector<uint8_t> data_;
    size_t begin_ = 0;
    size_t end_ = 0;
};

} // namespace kivo::qel::network
