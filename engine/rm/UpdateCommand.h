#pragma once

#include "engine/rm/BufferImpl.h"
#include "engine/rm/TextureImpl.h"

namespace kivo::rm {

// A write to a device resource, for KVResource::Update. It may run several times, once for each copy of the resource,
// and after Update has returned. Commands are allocated from pools, which is fast on any thread.
class IUpdateCommand {
public:
    virtual ~IUpdateCommand() = default;
    virtual void Execute(KVResourceImpl &resource, bool discard) = 0;
};

// Keeps the data of a command alive, such as a memory block or a shared image. If it is null, the caller must keep the
// data until the command is deleted.
using DataOwner = std::shared_ptr<const void>;

template <class Buffer>
class UpdateBufferCommand final : public IUpdateCommand {
public:
    using Pointer = std::shared_ptr<UpdateBufferCommand>;
    static Pointer Create(uint32_t offset, uint32_t size, const void *data, DataOwner owner = {});
    static Pointer CreateCopy(uint32_t offset, uint32_t size, const void *data);

    const BufferRange &GetRange() const { return range_; }
    void Execute(KVResourceImpl &resource, bool discard) override;

    UpdateBufferCommand(const BufferRange &range, DataOwner owner) : range_(range), owner_(std::move(owner)) {}

private:
    BufferRange range_;
    DataOwner owner_;
};
using UpdateVertexBufferCommand = UpdateBufferCommand<VertexBufferImpl>;
using UpdateIndexBufferCommand = UpdateBufferCommand<IndexBufferImpl>;

template <class Buffer>
class BatchUpdateBufferCommand final : public IUpdateCommand {
public:
    using Pointer = std::shared_ptr<BatchUpdateBufferCommand>;
    static Pointer Create(std::span<const BufferRange> ranges, DataOwner owner = {});
    static Pointer CreateCopy(std::span<const BufferRange> ranges);

    void Execute(KVResourceImpl &resource, bool discard) override;

    BatchUpdateBufferCommand(std::vector<BufferRange> ranges, DataOwner owner)
        : ranges_(std::move(ranges)), owner_(std::move(owner)) {}

private:
    std::vector<BufferRange> ranges_;
    DataOwner owner_;
};
using BatchUpdateVertexBufferCommand = BatchUpdateBufferCommand<VertexBufferImpl>;
using BatchUpdateIndexBufferCommand = BatchUpdateBufferCommand<IndexBufferImpl>;

class UpdateTextureCommand final : public IUpdateCommand {
public:
    using Pointer = std::shared_ptr<UpdateTextureCommand>;
    static Pointer Create(const TextureUpdate &update, DataOwner owner = {});
    static Pointer CreateCopy(const TextureUpdate &update);

    void Execute(KVResourceImpl &resource, bool discard) override;

    UpdateTextureCommand(const TextureUpdate &update, DataOwner owner) : update_(update), owner_(std::move(owner)) {}

private:
    TextureUpdate update_;
    DataOwner owner_;
};

} // namespace kivo::rm
