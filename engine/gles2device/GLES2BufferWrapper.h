#pragma once

#include "engine/gles2device/GLES2Buffers.h"

namespace kivo::device {

// A vertex or index buffer whose storage only the render thread touches. Each write is a command with its own bytes, so
// every draw sees what was written before it, and no writer waits for a draw. Locks go to a copy in ordinary memory.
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

    // The contents once all commands have run. A static buffer gets it only when it is locked.
    std::shared_ptr<uint8_t[]> copy_;
    bool hasContents_ = false;
    rm::LockRange locked_;
    bool discardsLocked_ = false;
};

using GLES2VertexBufferWrapper = GLES2BufferWrapper<GLES2VertexBuffer>;
using GLES2IndexBufferWrapper = GLES2BufferWrapper<GLES2IndexBuffer>;

} // namespace kivo::device
