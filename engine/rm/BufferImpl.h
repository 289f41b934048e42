#pragma once

#include "engine/rm/KVResourceImpl.h"

#include <span>
#include <vector>

namespace kivo::rm {

// Base class of the back ends' vertex and index buffers.
class BufferImpl : public KVResourceImpl {
public:
    virtual void Update(uint32_t offset, uint32_t size, const void *data, bool discard) = 0;
    // Writes the ranges in the given order. Only the first one may discard the old contents. Back ends may merge
    // adjacent ranges.
    virtual void UpdateRanges(std::span<const BufferRange> ranges, bool discard);
};

class VertexBufferImpl : public BufferImpl {
public:
    static constexpr ResourceType kType = ResourceType::VertexBuffer;
    ResourceType GetType() const final { return kType; }

protected:
    bool DoInitialize(ResourceUsage usage, const ResourceDesc &desc) final {
        return DoInitialize(usage, std::get<VertexBufferDesc>(desc));
    }
    virtual bool DoInitialize(ResourceUsage usage, const VertexBufferDesc &desc) = 0;
};

class IndexBufferImpl : public BufferImpl {
public:
    static constexpr ResourceType kType = ResourceType::IndexBuffer;
    ResourceType GetType() const final { return kType; }
    virtual IndexType GetIndexType() const = 0;

protected:
    bool DoInitialize(ResourceUsage usage, const ResourceDesc &desc) final {
        return DoInitialize(usage, std::get<IndexBufferDesc>(desc));
    }
    virtual bool DoInitialize(ResourceUsage usage, const IndexBufferDesc &desc) = 0;
};

// Sorts writes by their offset, and merges those that touch each other if their data is contiguous as well.
void CoalesceRanges(std::vector<BufferRange> &ranges);

} // namespace kivo::rm
