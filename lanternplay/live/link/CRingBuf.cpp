/*
 * Implements a byte queue in a circular array: both indices wrap at the array's size, and they are
 * equal only when the queue is empty. Copies have up to two parts, one before the end of the array
 * and one from its start. Put grows the array first, while Write stores what fits.
 */
#include "lanternplay/live/link/CRingBuf.h"

#include <algorithm>
#include <bit>

namespace kivo::lanternplay {

std::span<const uint8_t> CRingBuf::GetStretch() const {
    return std::span(data_).subspan(read_, std::min(GetUsed(), data_.size() - read_));
}

size_t CRingBuf::Peek(std::span<uint8_t> out) const {
    const size_t count = std::min(out.size(), GetUsed()), first = std::min(count, data_.size() - read_);
    // The inner copy returns where the outer one continues. With 10 bytes of memory, read_ = 8 and
    // count = 5, it copies 2 bytes, then 3 from the start.
    std::copy_n(data_.begin(), count - first, std::copy_n(data_.begin() + read_, first, out.begin()));
    return count;
}

size_t CRingBuf::Drop(size_t count) {
    count = std::min(count, GetUsed());
    // An empty array would otherwise cause a division by zero.
    if (count > 0) read_ = (read_ + count) % data_.size();
    return count;
}

size_t CRingBuf::Write(std::span<const uint8_t> bytes) {
    const size_t count = std::min(bytes.size(), GetFree()), first = std::min(count, data_.size() - write_);
    std::copy_n(bytes.begin(), first, data_.begin() + write_);
    std::copy_n(bytes.begin() + first, count - first, data_.begin());
    if (count > 0) write_ = (write_ + count) % data_.size();
    return count;
}

void CRingBuf::Put(std::span<const uint8_t> bytes) {
    if (GetFree() < bytes.size()) Reserve(std::bit_ceil(GetUsed() + bytes.size()));
    Write(bytes);
}

void CRingBuf::Reserve(size_t count) {
    // Rounds up to the next larger multiple of 8: 64 becomes 72, and 100 becomes 104.
    const size_t capacity = (std::max<size_t>(count, 64) + 8) / 8 * 8;
    std::vector<uint8_t> data(capacity + 1);
    write_ = Peek(std::span(data).first(capacity));
    read_ = 0;
    data_ = std::move(data);
}

} // namespace kivo::lanternplay
