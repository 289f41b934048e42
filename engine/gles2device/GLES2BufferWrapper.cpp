/*
 * Turns buffer writes into render commands that carry their own data, and manages the main memory
 * copy that locks hand out. Update and DoUnlock both end in UpdateRanges, which writes to the
 * copy, if there is one, and enqueues the same bytes for the storage. A lock without a copy makes
 * one first, which may mean reading the storage back through the command queue. Commands hold
 * their own reference to the storage, so releasing the buffer does not invalidate commands that
 * are still queued.
 */
#include "engine/gles2device/GLES2BufferWrapper.h"

#include "engine/device/RenderThread.h"
#include "engine/rm/KVMemoryImpl.h"

#include <cstring>

namespace kivo::device {

using rm::BufferRange;

template <class Buffer>
void GLES2BufferWrapper<Buffer>::CreateStorage(rm::ResourceUsage usage, const void *data) {
    if (const rm::KVMemoryImpl *memory = this->GetMemory()) {
        copy_ = memory->GetData();
    } else if (usage != rm::ResourceUsage::Default && usage != rm::ResourceUsage::Static) {
        // hasContents_ is still false for a new buffer, so this only allocates zeroed memory and
        // reads nothing back. Setting the flag earlier would enqueue a read before the storage is
        // created.
        MakeCopy();
        if (data) std::memcpy(copy_.get(), data, this->GetSize());
    }
    hasContents_ = data != nullptr;
    EnqueueUpload("DoInitializeWrapper", data, this->GetSize(),
                  [storage = this->storage_](const void *contents) { storage->CreateStorage(contents); });
}

template <class Buffer>
void GLES2BufferWrapper<Buffer>::DoRelease() {
    // Only drops this reference. A queued read command holds its own.
    copy_.reset();
    Buffer::DoRelease();
}

template <class Buffer>
void GLES2BufferWrapper<Buffer>::Update(uint32_t offset, uint32_t size, const void *data, bool discard) {
    const BufferRange range{offset, size, data};
    UpdateRanges({&range, 1}, discard);
}

// The command's data are the ranges, followed by the bytes that they point to. Ranges that exceed the buffer have no
// bytes.
template <class Buffer>
void GLES2BufferWrapper<Buffer>::UpdateRanges(std::span<const BufferRange> ranges, bool discard) {
    const uint32_t whole = this->GetSize();
    // The sum needs 64 bits: offset 0xFFFFFFF0 plus size 0x20 would wrap to 0x10 and pass as
    // inside.
    auto isInside = [whole](const BufferRange &range) { return uint64_t(range.offset) + range.size <= whole; };
    size_t size = ranges.size_bytes();
    for (const BufferRange &range : ranges) {
        // Must count at least the bytes that `fill` writes below. Two valid ranges of 16 and 8
        // bytes need the two list entries plus 24 bytes. Holds() logs a bad range here, and
        // isInside then skips it without a second message.
        if (!range.data || !range.size || !this->storage_->Holds(range.offset, range.size)) continue;
        // DoUnlock passes a pointer into this same copy, so source and destination can be
        // identical, which memcpy does not allow.
        if (copy_) std::memmove(copy_.get() + range.offset, range.data, range.size);
        hasContents_ = true;
        size += range.size;
    }
    auto fill = [&](std::byte *to) {
        auto *list = reinterpret_cast<BufferRange *>(to);
        std::byte *bytes = to + ranges.size_bytes();
        // Iterates by value, because the data pointer is redirected into the command's memory
        // while the caller's list must stay as it is. `fill` refers to locals, so it has to run
        // before this method returns.
        for (BufferRange range : ranges) {
            range.data = range.data && isInside(range) ? std::memcpy(bytes, range.data, range.size) : nullptr;
            if (range.data) bytes += range.size;
            new (list++) BufferRange(range);
        }
    };
    EnqueueRenderCommand("UpdateWrapper", size, fill,
                         [storage = this->storage_, count = ranges.size(), discard](const std::byte *data) {
                             storage->UpdateRanges({reinterpret_cast<const BufferRange *>(data), count}, discard);
                         });
}

template <class Buffer>
void *GLES2BufferWrapper<Buffer>::DoLockWrite(rm::LockRange range, bool discard) {
    if (!range.size || !this->storage_->Holds(range.offset, range.size)) return nullptr;
    // Has to come before MakeCopy, which then skips reading back contents that are being discarded
    // anyway.
    if (discard) hasContents_ = false;
    if (!copy_) MakeCopy();
    // Only one range is remembered for DoUnlock, so a second lock before the unlock would replace
    // the first.
    locked_ = range;
    discardsLocked_ = discard;
    return copy_.get() + range.offset;
}

template <class Buffer>
void GLES2BufferWrapper<Buffer>::DoUnlock() {
    Update(locked_.offset, locked_.size, copy_.get() + locked_.offset, discardsLocked_);
}

// Unlocking sends the whole locked range. So the copy needs the current contents, for the bytes that the caller does
// not write.
template <class Buffer>
void GLES2BufferWrapper<Buffer>::MakeCopy() {
    copy_ = std::make_shared<uint8_t[]>(this->GetSize());
    if (!hasContents_) return;
    // Queued behind the writes recorded so far, so it reads their result. The flush is needed
    // because the caller uses the copy right after this. It makes the first lock of a filled
    // static buffer expensive.
    EnqueueRenderCommand("ReadWrapper", [storage = this->storage_, copy = copy_] { storage->Read(copy.get()); });
    FlushRenderCommands();
}

// The member definitions are in this source file, so both variants have to be instantiated here.
template class GLES2BufferWrapper<GLES2VertexBuffer>;
template class GLES2BufferWrapper<GLES2IndexBuffer>;

} // namespace kivo::device
