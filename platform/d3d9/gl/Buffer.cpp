/*
 * Hands out a range of the buffer's memory for writing, merges the written ranges into one, and
 * sends that one to OpenGL when a draw needs it. Lock keeps the mutex held until Unlock, so an
 * upload on another thread waits for the writer.
 */
#include "platform/d3d9/gl/Buffer.h"

#include <algorithm>

namespace platform::d3d9 {

std::byte *Buffer::Lock(uint32_t offset, uint32_t length) {
    std::unique_lock lock(memory_.mutex);
    if (memory_.isLocked || offset >= size || length > size - offset) return nullptr;
    memory_.isLocked = true;
    locked_ = {offset, length ? offset + length : size};
    lock.release();
    return &memory_.bytes[offset];
}

bool Buffer::Unlock() {
    // The thread that called Lock still holds the mutex, so it is taken a second time here and
    // given back twice: once by hand, once by the guard.
    std::lock_guard lock(memory_.mutex);
    if (!memory_.isLocked) return false;
    written_ = {std::min(written_.begin, locked_.begin), std::max(written_.end, locked_.end)};
    memory_.isAhead = true;
    memory_.isLocked = false;
    memory_.mutex.unlock(); // locked by Lock()
    return true;
}

void Buffer::Upload(Context &context) {
    std::lock_guard lock(memory_.mutex);
    const bool isNew = !name_.IsOf(context);
    if (isNew) name_.Create(context, NameKind::Buffer);
    glBindBuffer(GL_COPY_WRITE_BUFFER, name_);
    if (isNew || written_.end - written_.begin == size) // new storage: the GPU may still use the old contents
        glBufferData(GL_COPY_WRITE_BUFFER, size, memory_.bytes.get(), isNew ? GL_STATIC_DRAW : GL_DYNAMIC_DRAW);
    else
        glBufferSubData(GL_COPY_WRITE_BUFFER, written_.begin, written_.end - written_.begin,
                        &memory_.bytes[written_.begin]);
    written_ = {};
    memory_.isAhead = false;
}

} // namespace platform::d3d9
