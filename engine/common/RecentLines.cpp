/*
 * Keeps log lines in a ring that overwrites the oldest when full, and copies out the newest.
 */
#include "engine/common/RecentLines.h"

#include <algorithm>

namespace kivo::common {

void RecentLines::Add(std::string_view prefix, std::string_view text) {
    constexpr size_t longestLine = 4095;
    lines_[end_].assign(prefix).append(text.substr(0, longestLine - prefix.size()));
    end_ = (end_ + 1) % kCapacity;
    size_ = std::min(size_ + 1, kCapacity);
}

std::vector<std::string> RecentLines::GetNewest(size_t count) const {
    std::vector<std::string> newest;
    // Adding kCapacity keeps the index from going below zero: with end_ at 3, five back is slot
    // 38.
    for (size_t back = std::min(count, size_); back > 0; --back)
        newest.push_back(lines_[(end_ + kCapacity - back) % kCapacity]);
    return newest;
}

} // namespace kivo::common
