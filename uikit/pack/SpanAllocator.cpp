/*
 * Divides an axis into used and free spans, which never overlap and together cover it. allocate()
 * cuts a piece off a free span and records it as used; release() moves it back and merges it with
 * its neighbors. Before init(), nothing is free and every request fails.
 */
#include "uikit/pack/SpanAllocator.h"

#include "engine/common/RoundUp.h"

#include <algorithm>

namespace cocos2d {

void SpanAllocator::init(uint32_t total, uint32_t padding, uint32_t alignment) {
    _padding = padding;
    _alignment = std::max(alignment, 1u);
    _used.clear();
    _free = {{0, total}};
}

// Never 0, because a span is identified by its offset.
uint64_t SpanAllocator::getNeed(uint32_t length) const {
    // Added in 64 bits, so that a huge length cannot wrap around to a small one. Length 30 with
    // padding 1 and alignment 8 needs 32.
    const uint64_t padded = std::max<uint64_t>(uint64_t(length) + _padding, 1);
    return kivo::common::RoundUp(padded, _alignment);
}

bool SpanAllocator::canFit(uint32_t length) const {
    return std::ranges::any_of(_free, [need = getNeed(length)](const Span &span) { return span.length >= need; });
}

uint32_t SpanAllocator::allocate(uint32_t length) {
    const uint64_t need = getNeed(length);
    auto best = _free.end();
    for (auto span = _free.begin(); span != _free.end(); ++span)
        if (span->length >= need && (best == _free.end() || span->length < best->length)) best = span;
    if (best == _free.end()) return kNone;

    // Cutting at the end leaves the free span's offset and the sorting intact: 32 out of {0, 100}
    // leaves {0, 68} and returns 68. Offsets are multiples of the alignment only if the total is.
    best->length -= uint32_t(need);
    const Span taken{best->getEnd(), uint32_t(need)};
    if (best->length == 0) _free.erase(best);
    _used.insert(std::ranges::lower_bound(_used, taken.offset, {}, &Span::offset), taken);
    return taken.offset;
}

void SpanAllocator::release(uint32_t offset) {
    const auto used = std::ranges::lower_bound(_used, offset, {}, &Span::offset);
    if (used == _used.end() || used->offset != offset) return;
    const auto freed = _free.insert(std::ranges::lower_bound(_free, offset, {}, &Span::offset), *used);
    _used.erase(used);

    auto joinNext = [this](std::vector<Span>::iterator span) {
        if (span + 1 == _free.end() || span->getEnd() != span[1].offset) return;
        span->length += span[1].length;
        _free.erase(span + 1);
    };
    // The next span comes first, because joining with the previous one erases `freed`. Releasing
    // {10, 20} between {0, 10} and {30, 10} leaves {0, 40}.
    joinNext(freed);
    if (freed != _free.begin()) joinNext(freed - 1);
}

} // namespace cocos2d
