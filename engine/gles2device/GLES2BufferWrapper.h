#pragma once

#include "engine/gles2device/GLES2Buffers.h"

namespace kivo::device {

// A vertex or index buffer whose storage is only accessed by the render thread. Each write is a command with its own
// copy of the data. So every draw sees the writes before it, and writers never wait for a draw. Locks return a copy in
// main memory.
template <class Buffer>
class GLES2BufferWrapper final : public Buffer {
public:
    bool IsWriteRecorded() const override { return true; }
    void Update(uint32_t offset, uint32_t size, const void *data, bool discard) override;
    void UpdateRanges(std::span<const rm::BufferRange> ranges, bool discard) override;

private:
    void CreateStorage(rm::ResourceUsage usage, const void *data) override;
    void DoRelease() override;
    void *DoLockWrite(rm::LockRange range, bool discard) override;
    void DoUnlock() override;
    void MakeCopy();

    // The contents after all recorded commands have run. A static buffer has this copy only after its first lock.
    std::shared_ptr<uint8_t[]> copy_;
    bool hasContents_ = false;
    rm::LockRange locked_;
    bool discardsLocked_ = false;
};

using GLES2VertexBufferWrapper = GLES2BufferWrapper<GLES2VertexBuffer>;
using GLES2IndexBufferWrapper = GLES2BufferWrapper<GLES2IndexBuffer>;

} // namespace kivo::device
