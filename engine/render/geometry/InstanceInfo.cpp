/*
 * Holds the instance streams of a draw in memory taken from InstanceStreamPool. AddStream returns
 * memory to fill, and Flush uploads the blocks behind it before the draw. Each stream shares
 * ownership of its block, which therefore lives at least until the stream is replaced or reset.
 */
#include "engine/render/geometry/InstanceInfo.h"

#include "engine/render/geometry/StagedBuffer.h"

#include <optional>

namespace kivo::render {

void *InstanceInfo::AddStream(uint32_t stream, uint32_t stride, uint32_t count) {
    if (stream >= streams_.size()) return nullptr;
    InstanceStreamPool::Allocation allocation =
        InstanceStreamPool::Instance().Allocate(uint64_t(stride) * count, framePooled_);
    if (!allocation.block) return nullptr;
    void *data = allocation.block->GetData() + allocation.offset;
    streams_[stream] = {std::move(allocation), count};
    // Overrides an earlier SetInstanceCount: streams for 100 and 60 instances give 60.
    count_ = GetCapacity();
    return data;
}

uint32_t InstanceInfo::GetCapacity() const {
    // Starting from 0 would make every minimum 0; an empty value lets the first stream set it.
    std::optional<uint32_t> least;
    for (const Stream &stream : streams_)
        if (stream.allocation.block) least = std::min(stream.capacity, least.value_or(stream.capacity));
    return least.value_or(0);
}

bool InstanceInfo::SetInstanceCount(uint32_t count) {
    if (count > GetCapacity()) return false;
    count_ = count;
    return true;
}

void InstanceInfo::Commit() {
    if (framePooled_) return;
    // The caller may have rewritten data in place, but Flush alone covers only what was added
    // since the last commit.
    for (const Stream &stream : streams_)
        if (stream.allocation.block) stream.allocation.block->Invalidate();
    Flush();
}

void InstanceInfo::Flush() const {
    for (const Stream &stream : streams_)
        if (stream.allocation.block) stream.allocation.block->Flush();
}

void InstanceInfo::Release() {
    if (!framePooled_) delete this;
}

void InstanceInfo::Reset() {
    variant_ = InstanceLayout::None;
    count_ = 0;
    streams_ = {};
}

const std::shared_ptr<rm::KVResource> &InstanceInfo::GetStreamBuffer(uint32_t stream) const {
    static const std::shared_ptr<rm::KVResource> none;
    const auto &block = streams_[stream].allocation.block;
    return block ? block->GetDeviceBuffer() : none;
}

} // namespace kivo::render
