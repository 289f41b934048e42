/*
 * Declares the vertex and index buffers of the Direct3D 9 back end. The template does the locking,
 * updating and releasing for both, and each final class adds only the creation of its native
 * buffer.
 */
#pragma once

#include "engine/d3d9device/D3D9.h"
#include "engine/rm/BufferImpl.h"

namespace kivo::device {

// A buffer in the managed pool, whatever its usage. So it survives a lost device, and `discard` has no effect.
template <class Base, class Native>
class D3D9Buffer : public Base {
public:
    explicit D3D9Buffer(d3d::IDirect3DDevice9 &device) : device_(device) {}
    ~D3D9Buffer() override;

    uint32_t GetSize() const final { return size_; }
    void Update(uint32_t offset, uint32_t size, const void *data, bool discard) final;
    // Null before a successful DoInitialize and again after DoRelease.
    const d3d::Ref<Native> &GetNative() const { return native_; }

protected:
    void DoRelease() final { native_.reset(); }
    void *DoLockWrite(rm::LockRange range, bool discard) final;
    void DoUnlock() final;

    // Not owned: the device must still exist when DoInitialize creates the native buffer.
    d3d::IDirect3DDevice9 &device_;
    d3d::Ref<Native> native_;
    // In bytes, as requested in the description.
    uint32_t size_ = 0;
};

class D3D9VertexBuffer final : public D3D9Buffer<rm::VertexBufferImpl, d3d::IDirect3DVertexBuffer9> {
public:
    using D3D9Buffer::D3D9Buffer;

private:
    bool DoInitialize(rm::ResourceUsage usage, const rm::VertexBufferDesc &desc) override;
};

class D3D9IndexBuffer final : public D3D9Buffer<rm::IndexBufferImpl, d3d::IDirect3DIndexBuffer9> {
public:
    using D3D9Buffer::D3D9Buffer;
    rm::IndexType GetIndexType() const override { return indexType_; }

private:
    bool DoInitialize(rm::ResourceUsage usage, const rm::IndexBufferDesc &desc) override;

    // Selects the native format at creation, so it is fixed before the buffer is made and must
    // match the data written later.
    rm::IndexType indexType_ = rm::IndexType::Bits16;
};

} // namespace kivo::device
