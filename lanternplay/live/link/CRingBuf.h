#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace kivo::lanternplay {

// A queue of bytes that grows by powers of two and never shrinks. Its owner guards it and bounds its size.
class CRingBuf {
public:
    size_t GetUsed() const { return write_ >= read_ ? write_ - read_ : data_.size() - read_ + write_; }
    size_t GetFree() const { return data_.empty() ? 0 : data_.size() - GetUsed() - 1; }
    // The first of the waiting bytes, as far as they lie in one piece.
    std::span<const uint8_t> GetStretch() const;

    // Each covers as many bytes as there are, or as there is room for, and answers how many.
    size_t Peek(std::span<uint8_t> out) const;
    size_t Drop(size_t count);
    size_t Read(std::span<uint8_t> out) { return Drop(Peek(out)); }
    size_t Write(std::span<const uint8_t> bytes);

    // All of them.
    void Put(std::span<const uint8_t> bytes);
    // For a little more than that. What does not fit is lost.
    void Reserve(size_t count);

private:
    std::vector<uint8_t> data_; // one byte stays free, which tells full from empty
    size_t write_ = 0, read_ = 0;
};

} // namespace kivo::lanternplay
