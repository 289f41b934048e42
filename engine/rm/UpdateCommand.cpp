#include "engine/rm/UpdateCommand.h"

#include "engine/common/memory/Pooled.h"
#include "engine/kvimage/SurfaceDataSharedMemory.h"
#include "engine/kvimage/VolumeData.h"
#include "engine/rm/ResourceLog.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace kivo::rm {
namespace {

template <class Impl>
Impl *Target(KVResourceImpl &resource) {
    Impl *target = As<Impl>(resource);
    if (!target)
        LogError("An update for resource type %d was given to type %d", int(Impl::kType), int(resource.GetType()));
    return target;
}

image::SharedBytes CopyBytes(const void *data, size_t size) {
    image::SharedBytes bytes(new uint8_t[size]);
    if (size) std::memcpy(bytes.get(), data, size);
    return bytes;
}

} // namespace

template <class Buffer>
auto UpdateBufferCommand<Buffer>::Create(uint32_t offset, uint32_t size, const void *data, DataOwner owner) -> Pointer {
    return common::MakePooled<UpdateBufferCommand>(BufferRange{offset, size, data}, std::move(owner));
}

template <class Buffer>
auto UpdateBufferCommand<Buffer>::CreateCopy(uint32_t offset, uint32_t size, const void *data) -> Pointer {
    image::SharedBytes copy = CopyBytes(data, size);
    return Create(offset, size, copy.get(), copy);
}

template <class Buffer>
void UpdateBufferCommand<Buffer>::Execute(KVResourceImpl &resource, bool discard) {
    if (Buffer *buffer = Target<Buffer>(resource)) buffer->Update(range_.offset, range_.size, range_.data, discard);
}

template <class Buffer>
auto BatchUpdateBufferCommand<Buffer>::Create(std::span<const BufferRange> ranges, DataOwner owner) -> Pointer {
    return common::MakePooled<BatchUpdateBufferCommand>(std::vector(ranges.begin(), ranges.end()), std::move(owner));
}

template <class Buffer>
auto BatchUpdateBufferCommand<Buffer>::CreateCopy(std::span<const BufferRange> ranges) -> Pointer {
    std::vector<BufferRange> copies(ranges.begin(), ranges.end());
    size_t size = 0;
    for (const BufferRange &range : ranges)
        if (range.data) size += range.size;
    image::SharedBytes block(new uint8_t[size]);
    uint8_t *next = block.get();
    for (BufferRange &range : copies) {
        if (!range.data) continue;
        std::memcpy(next, range.data, range.size);
        range.data = next;
        next += range.size;
    }
    return common::MakePooled<BatchUpdateBufferCommand>(std::move(copies), std::move(block));
}

template <class Buffer>
void BatchUpdateBufferCommand<Buffer>::Execute(KVResourceImpl &resource, bool discard) {
    if (Buffer *buffer = Target<Buffer>(resource)) buffer->UpdateRanges(ranges_, discard);
}

template class UpdateBufferCommand<VertexBufferImpl>;
template class UpdateBufferCommand<IndexBufferImpl>;
template class BatchUpdateBufferCommand<VertexBufferImpl>;
template class BatchUpdateBufferCommand<IndexBufferImpl>;

UpdateTextureCommand::Pointer UpdateTextureCommand::Create(const TextureUpdate &update, DataOwner owner) {
    return common::MakePooled<UpdateTextureCommand>(update, std::move(owner));
}

UpdateTextureCommand::Pointer UpdateTextureCommand::CreateCopy(const TextureUpdate &update) {
    TextureUpdate copy = update;
    if (const image::VolumeData *volume = update.volume) {
        const uint32_t pitch = volume->GetPitch();
        const uint32_t alignShift = pitch ? std::min(std::countr_zero(pitch), 4) : 0;
        auto data =
            image::VolumeData::Create(CopyBytes(volume->GetData(), volume->GetSize()), 0, volume->GetPixelFormat(),
                                      volume->GetWidth(), volume->GetHeight(), volume->GetDepth(), alignShift);
        copy.volume = data.get();
        return Create(copy, std::move(data));
    }
    if (const image::SurfaceData *surface = update.surface) {
        auto data = std::make_shared<image::SurfaceDataSharedMemory>(
            CopyBytes(surface->GetData(), surface->GetSize()), 0, surface->GetSize(), surface->GetPixelFormat(),
            surface->GetWidth(), surface->GetHeight(), surface->GetPitch());
        copy.surface = data.get();
        return Create(copy, std::move(data));
    }
    return Create(copy);
}

void UpdateTextureCommand::Execute(KVResourceImpl &resource, bool discard) {
    if (TextureImpl *texture = Target<TextureImpl>(resource)) texture->Update(update_, discard);
}

} // namespace kivo::rm
