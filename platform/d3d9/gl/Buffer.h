#pragma once

#include "platform/d3d9/gl/Context.h"
#include "platform/d3d9/gl/Memory.h"

namespace platform::d3d9 {

// Vertices or indices: written in memory by any thread, and uploaded by the draw that next reads them.
class Buffer {
public:
    explicit Buffer(uint32_t size) : size(size), memory_(size) {}

    bool HasMemory() const { return memory_.bytes != nullptr; }
    // Null when the range leaves the buffer, or it is locked already. Length 0: up to the end.
    std::byte *Lock(uint32_t offset, uint32_t length);
    bool Unlock();

    // OpenGL's buffer, up to date. Hot.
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
