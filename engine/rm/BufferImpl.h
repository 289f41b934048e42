#pragma once

#include "engine/rm/KVResourceImpl.h"

#include <span>
#include <vector>

namespace kivo::rm {

// What the back ends' vertex and index buffers have in common.
class BufferImpl : public KVResourceImpl {
public:
    virtual void Update(uint32_t offset, uint32_t size, const void *data, bool discard) = 0;
    // Range by range, in the given order; only the first one may discard. Back ends may merge neighbours.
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

// Sorts small writes by their offset and joins those that touch and whose data lies in one piece too.
void CoalesceRanges(std::vector<BufferRange> &ranges);

} // namespace kivo::rm
