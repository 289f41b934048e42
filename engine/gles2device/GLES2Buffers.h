#pragma once

#include "engine/gles2device/BufferStorage.h"
#include "engine/rm/BufferImpl.h"

namespace kivo::device {

// Base class of vertex and index buffers. `Impl` is rm::VertexBufferImpl or rm::IndexBufferImpl.
template <class Impl>
class GLES2Buffer : public Impl {
public:
    ~GLES2Buffer() override;

    uint32_t GetSize() const override { return storage_ ? storage_->GetSize() : 0; }
    void Update(uint32_t offset, uint32_t size, const void *data, bool discard) override;
    void UpdateRanges(std::span<const rm::BufferRange> ranges, bool discard) override;

    // Used by draw calls. Null before initialization.
    const BufferStorage *GetStorage() const { return storage_.get(); }

protected:
    // Called once after storage_ was created. `data` may be null.
    virtual void CreateStorage(rm::ResourceUsage, const void *data) { storage_->CreateStorage(data); }
    void DoRelease() override { storage_.reset(); }
    void *DoLockWrite(rm::LockRange range, bool discard) override;
    void DoUnlock() override;

    std::shared_ptr<BufferStorage> storage_;

private:
    bool IsIdle() const;
};

class GLES2VertexBuffer : public GLES2Buffer<rm::VertexBufferImpl> {
protected:
    bool DoInitialize(rm::ResourceUsage usage, const rm::VertexBufferDesc &desc) override;
};

class GLES2IndexBuffer : public GLES2Buffer<rm::IndexBufferImpl> {
public:
    rm::IndexType GetIndexType() const override { return indexType_; }

protected:
    bool DoInitialize(rm::ResourceUsage usage, const rm::IndexBufferDesc &desc) override;

private:
    rm::IndexType indexType_ = rm::IndexType::Bits16;
};

} // namespace kivo::device
