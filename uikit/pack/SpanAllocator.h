#pragma once

#include <cstdint>
#include <vector>

namespace cocos2d {

// Hands out places along one axis, such as the rows of a texture. A request is cut from the far end of the free span
// that fits it best, the lowest of equals; what is given back joins its free neighbours.
class SpanAllocator {
public:
    static constexpr uint32_t kNone = UINT32_MAX;

    SpanAllocator() = default;
    SpanAllocator(uint32_t total, uint32_t padding, uint32_t alignment) { init(total, padding, alignment); }
    // All is free again. Every request is lengthened by the padding, then rounded up to the alignment.
    void init(uint32_t total, uint32_t padding, uint32_t alignment);

    // The offset; kNone when there is no room. Even a length of 0 takes a place.
    uint32_t allocate(uint32_t length);
    // An offset that `allocate` did not answer is ignored.
    void release(uint32_t offset);

    bool canFit(uint32_t length) const;
    bool isUnused() const { return _used.empty(); }

private:
    struct Span {
        uint32_t offset, length;
        uint32_t getEnd() const { return offset + length; }
    };

    uint64_t getNeed(uint32_t length) const;

    uint32_t _padding = 0;
    uint32_t _alignment = 1;
    std::vector<Span> _used, _free; // both by offset
};

} // namespace cocos2d
