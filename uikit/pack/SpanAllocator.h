#pragma once

#include <cstdint>
#include <vector>

namespace cocos2d {

// Allocates spans along one axis, such as the rows of a texture. Each request gets the end of the smallest free span
// that is large enough; if several are equal, the one with the lowest offset. Released spans are joined with their free
// neighbors.
class SpanAllocator {
public:
    static constexpr uint32_t kNone = UINT32_MAX;

    SpanAllocator() = default;
    SpanAllocator(uint32_t total, uint32_t padding, uint32_t alignment) { init(total, padding, alignment); }
    // Frees everything. Each request is extended by `padding`, then rounded up to `alignment`.
    void init(uint32_t total, uint32_t padding, uint32_t alignment);

    // Returns the offset, or kNone if there is no room. A length of 0 takes space, too.
    uint32_t allocate(uint32_t length);
    // Ignores an offset that allocate() has not returned.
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
    std::vector<Span> _used, _free; // both sorted by offset
};

} // namespace cocos2d
