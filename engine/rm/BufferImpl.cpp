#include "engine/rm/BufferImpl.h"

#include <algorithm>

namespace kivo::rm {

void BufferImpl::UpdateRanges(std::span<const BufferRange> ranges, bool discard) {
    for (const BufferRange &range : ranges) {
        if (range.data) Update(range.offset, range.size, range.data, discard);
        discard = false;
    }
}

void CoalesceRanges(std::vector<BufferRange> &ranges) {
    std::ranges::sort(ranges, {}, &BufferRange::offset);
    size_t count = 0;
    for (const BufferRange &next : ranges) {
        if (count) {
            BufferRange &last = ranges[count - 1];
            const uint64_t distance = next.offset - last.offset;
            if (distance <= last.size && next.data == static_cast<const char *>(last.data) + distance) {
                last.size = uint32_t(std::max<uint64_t>(last.size, distance + next.size));
                continue;
            }
        }
        ranges[count++] = next;
    }
    ranges.resize(count);
}

} // namespace kivo::rm
