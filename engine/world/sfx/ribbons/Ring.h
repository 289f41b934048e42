#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

namespace kivo::world {

// A ring buffer that doubles its size when it is full and never shrinks. Index 0 is the oldest entry.
template <class Entry>
class Ring {
public:
    uint32_t GetCount() const { return count_; }
    bool IsEmpty() const { return count_ == 0; }

    Entry &operator[](uint32_t index) { return entries_[(first_ + index) & (entries_.size() - 1)]; }
    Entry &GetNewest(uint32_t back = 0) { return (*this)[count_ - 1 - back]; }

    void Add(Entry entry) {
        if (count_ == entries_.size()) {
            std::rotate(entries_.begin(), entries_.begin() + first_, entries_.end());
            first_ = 0;
            entries_.resize(std::max(2 * count_, kFirstSize));
        }
        (*this)[count_++] = entry;
    }
    void RemoveOldest() { first_ = (first_ + 1) & uint32_t(entries_.size() - 1), --count_; }
    void Clear() { count_ = 0; }

private:
    static constexpr uint32_t kFirstSize = 32;

    std::vector<Entry> entries_; // the size is a power of two
    uint32_t first_ = 0, count_ = 0;
};

} // namespace kivo::world
