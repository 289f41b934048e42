#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace kivo::lanternplay {

// A queue of bytes. Its capacity doubles when necessary, and never shrinks. Not thread-safe. The owner must limit its
// size.
class CRingBuf {
public:
    size_t GetUsed() const { return write_ >= read_ ? write_ - read_ : data_.size() - read_ + write_; }
    size_t GetFree() const { return data_.empty() ? 0 : data_.size() - GetUsed() - 1; }
    // Returns the first bytes of the queue that are contiguous in memory.
    std::span<const uint8_t> GetStretch() const;

    // These process as many bytes as possible, and return their number.
    size_t Peek(std::span<uint8_t> out) const;
    size_t Drop(size_t count);
    size_t Read(std::span<uint8_t> out) { return Drop(Peek(out)); }
    size_t Write(std::span<const uint8_t> bytes);

    // Writes all bytes, and makes room for them if necessary.
    void Put(std::span<const uint8_t> bytes);
    // Sets the capacity to a little more than `count`. Data that does not fit is lost.
    void Reserve(size_t count);

private:
    std::vector<uint8_t> data_; // one byte remains free, to distinguish full from empty
    size_t write_ = 0, read_ = 0;
};

} // namespace kivo::lanternplay
