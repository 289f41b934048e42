#pragma once

#include "platform/d3d9/gl/Context.h"
#include "platform/d3d9/gl/Memory.h"

namespace platform::d3d9 {

// A vertex or index buffer. Any thread writes it in memory. The next draw that reads it uploads the changes.
class Buffer {
public:
    explicit Buffer(uint32_t size) : size(size), memory_(size) {}

    bool HasMemory() const { return memory_.bytes != nullptr; }
    // Length 0 means up to the end. Null if the range is not inside the buffer, or if the buffer is already locked.
    std::byte *Lock(uint32_t offset, uint32_t length);
    bool Unlock();

    // Uploads any changes, and returns the OpenGL buffer. Hot path.
    GLuint Prepare(Context &context) {
        if (!name_.IsOf(context) || memory_.isAhead.load(std::memory_order_relaxed)) Upload(context);
        return name_;
    }

    const uint32_t size; // bytes

private:
    struct Range {
        uint32_t begin = UINT32_MAX, end = 0;
    };

    void Upload(Context &context);

    Name name_;
    Memory memory_;
    Range locked_, written_;
};

} // namespace platform::d3d9
