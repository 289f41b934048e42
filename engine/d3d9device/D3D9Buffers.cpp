/*
 * Creates and fills the vertex and index buffers of the Direct3D 9 back end. DoInitialize creates
 * the native buffer and, if there is initial data, passes it to Update, which locks the range,
 * copies and unlocks. Locking and unlocking are the same for both kinds, so they are in the
 * template.
 */
#include "engine/d3d9device/D3D9Buffers.h"

#include "engine/common/log/LogPrint.h"

#include <cstring>

namespace kivo::device {

using namespace d3d;
using common::LogError;

// DoRelease must have dropped the native buffer by now. This only reports a missed call.
template <class Base, class Native>
D3D9Buffer<Base, Native>::~D3D9Buffer() {
    if (native_) LogError("Native VB must be destroyed before destructor.");
}

template <class Base, class Native>
void *D3D9Buffer<Base, Native>::DoLockWrite(rm::LockRange range, bool) {
    void *data = nullptr;
    // Direct3D takes a size of 0 as the whole buffer, so an empty range is not locked at all and
    // yields null. The flags stay 0 because D3DLOCK_DISCARD is valid only for dynamic buffers,
    // which the managed pool does not allow.
    if (range.size) Check(native_->Lock(range.offset, range.size, &data, 0));
    return data;
}

template <class Base, class Native>
void D3D9Buffer<Base, Native>::DoUnlock() {
    Check(native_->Unlock());
}

template <class Base, class Native>
void D3D9Buffer<Base, Native>::Update(uint32_t offset, uint32_t size, const void *data, bool discard) {
    void *locked = DoLockWrite({offset, size}, discard);
    // Null means an empty range or a failed lock. Nothing is locked then, so there must be no
    // unlock either.
    if (!locked) return;
    std::memcpy(locked, data, size);
    DoUnlock();
}

// The template members are defined in this source file, so both variants must be instantiated here
// for other files to link. A new kind of buffer needs its own line.
template class D3D9Buffer<rm::VertexBufferImpl, IDirect3DVertexBuffer9>;
template class D3D9Buffer<rm::IndexBufferImpl, IDirect3DIndexBuffer9>;

bool D3D9VertexBuffer::DoInitialize(rm::ResourceUsage, const rm::VertexBufferDesc &desc) {
    size_ = desc.size;
    if (const HRESULT result = device_.CreateVertexBuffer(size_, D3DPOOL_MANAGED, &native_); Failed(result)) {
        LogError("[D3D9VertexBuffer::DoInitialize]Failed! Error code %d.", int(result));
        return false;
    }
    if (desc.data) Update(0, size_, desc.data, false);
    return true;
}

bool D3D9IndexBuffer::DoInitialize(rm::ResourceUsage, const rm::IndexBufferDesc &desc) {
    if (desc.type != rm::IndexType::Bits16 && desc.type != rm::IndexType::Bits32) {
        LogError("[D3D9IndexBuffer::DoInitialize]Unsupport index type %d", int(desc.type));
        return false;
    }
    indexType_ = desc.type;
    size_ = desc.size;
    const D3DFORMAT format = indexType_ == rm::IndexType::Bits16 ? D3DFMT_INDEX16 : D3DFMT_INDEX32;
    if (const HRESULT result = device_.CreateIndexBuffer(size_, format, D3DPOOL_MANAGED, &native_); Failed(result)) {
        LogError("[D3D9IndexBuffer::DoInitialize]Failed! Error code %d.", int(result));
        return false;
    }
    if (desc.data) Update(0, size_, desc.data, false);
    return true;
}

} // namespace kivo::device
