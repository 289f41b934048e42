/*
 * Forwards writes and locks to the BufferStorage directly on the calling thread, and tells it for
 * updates whether the GPU is done with the buffer. Initialization creates the storage object first
 * and then calls the virtual CreateStorage, so a subclass can decide how the contents get there.
 */
#include "engine/gles2device/GLES2Buffers.h"

#include "engine/common/log/LogPrint.h"
#include "engine/gles2device/GPUFrames.h"

namespace kivo::device {

using namespace gl;

template <class Impl>
GLES2Buffer<Impl>::~GLES2Buffer() {
    // A remaining GL name means that DoRelease has not run. Buffers kept in main memory have the
    // name 0 and pass without a message.
    if (!storage_ || !storage_->GetName()) return;
    common::LogError(Impl::kType == rm::ResourceType::VertexBuffer ? "Destroy GLES2VertexBuffer with vbo not 0"
                                                                   : "Destroy GLES2IndexBuffer with ibo not 0");
}

template <class Impl>
void GLES2Buffer<Impl>::Update(uint32_t offset, uint32_t size, const void *data, bool discard) {
    storage_->UpdateRange(offset, size, data, discard, IsIdle());
}

template <class Impl>
void GLES2Buffer<Impl>::UpdateRanges(std::span<const rm::BufferRange> ranges, bool discard) {
    storage_->UpdateRanges(ranges, discard, IsIdle());
}

template <class Impl>
bool GLES2Buffer<Impl>::IsIdle() const {
    // The result becomes the `idle` argument of the storage. If it were true too early, an
    // unsynchronized write could change data that earlier draws still read.
    return IsGPUFrameDone(this->GetCommitFrame());
}

template <class Impl>
void *GLES2Buffer<Impl>::DoLockWrite(rm::LockRange range, bool discard) {
    return storage_->Map(range, discard);
}

template <class Impl>
void GLES2Buffer<Impl>::DoUnlock() {
    storage_->Unmap();
}

template class GLES2Buffer<rm::VertexBufferImpl>;
template class GLES2Buffer<rm::IndexBufferImpl>;

bool GLES2VertexBuffer::DoInitialize(rm::ResourceUsage usage, const rm::VertexBufferDesc &desc) {
    // Must precede CreateStorage, which dereferences storage_.
    storage_ = std::make_shared<BufferStorage>(GL_ARRAY_BUFFER, usage, desc.size);
    CreateStorage(usage, desc.data);
    return true;
}

bool GLES2IndexBuffer::DoInitialize(rm::ResourceUsage usage, const rm::IndexBufferDesc &desc) {
    storage_ = std::make_shared<BufferStorage>(GL_ELEMENT_ARRAY_BUFFER, usage, desc.size);
    CreateStorage(usage, desc.data);
    indexType_ = desc.type;
    return true;
}

} // namespace kivo::device
