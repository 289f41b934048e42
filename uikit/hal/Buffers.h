#pragma once

#include <cstdint>
#include <memory>

namespace cocos2d::hal {

// A buffer on the device that is rewritten for each draw or frame: a write discards everything outside of its range.
// Offsets and sizes are in bytes.
class Buffer {
public:
    virtual ~Buffer() = default;

    // Frees the storage permanently. Later writes do nothing.
    virtual void release() = 0;
    virtual bool isValid() const = 0;
    // The back end's object; null without storage.
    virtual void *getNativeHandle() = 0;
    // Returns false if nothing was written.
    virtual bool update(int offset, int size, const void *data) = 0;
    // Returns false and sets `*out` to null if the range cannot be written. Do not draw before unlock().
    virtual bool lock(int offset, int size, void **out) = 0;
    // Always true.
    virtual bool unlock() = 0;
};

class VertexBuffer : public Buffer {};
// Contains 16-bit indices.
class IndexBuffer : public Buffer {};

// All attributes are in stream 0, without padding. Unknown values are treated as POSITION3_COLOR_TEXCOORD.
enum class VertexLayout : int32_t {
    POSITION2_COLOR_TEXCOORD, // V2F_C4B_T2F, 20 bytes
    POSITION3_COLOR_TEXCOORD, // V3F_C4B_T2F, 24 bytes
    POSITION3_TEXCOORD,       // 20 bytes
};

// The vertices of a draw: a layout, and a buffer for each of its streams.
class BufferSlots {
public:
    virtual ~BufferSlots() = default;

    // Returns false if the layout has no such stream.
    virtual bool setVertexBuffer(int stream, const std::shared_ptr<VertexBuffer> &buffer) = 0;
    virtual int getStreamCount() const = 0;
};

} // namespace cocos2d::hal
