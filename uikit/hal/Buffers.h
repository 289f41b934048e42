#pragma once

#include <cstdint>
#include <memory>

namespace cocos2d::hal {

// Bytes on the device that are written anew for each draw or frame: a write gives up what lies outside its range.
// Offsets and sizes are in bytes.
class Buffer {
public:
    virtual ~Buffer() = default;

    // Drops the storage for good; writes then do nothing.
    virtual void release() = 0;
    virtual bool isValid() const = 0;
    // The back end's object; null without storage.
    virtual void *getNativeHandle() = 0;
    // False when nothing was written.
    virtual bool update(int offset, int size, const void *data) = 0;
    // False, with `*out` null, when the range cannot be written. No draw may come before `unlock`.
    virtual bool lock(int offset, int size, void **out) = 0;
    // Always true.
    virtual bool unlock() = 0;
};

class VertexBuffer : public Buffer {};
// Of 16-bit indices.
class IndexBuffer : public Buffer {};

// All in stream 0, without padding. Any other number stands for POSITION3_COLOR_TEXCOORD.
enum class VertexLayout : int32_t {
    POSITION2_COLOR_TEXCOORD, // V2F_C4B_T2F, 20 bytes
    POSITION3_COLOR_TEXCOORD, // V3F_C4B_T2F, 24 bytes
    POSITION3_TEXCOORD,       // 20 bytes
};

// The vertices of a draw: a layout, and a buffer for each of its streams.
class BufferSlots {
public:
    virtual ~BufferSlots() = default;

    // False when the layout has no such stream.
    virtual bool setVertexBuffer(int stream, const std::shared_ptr<VertexBuffer> &buffer) = 0;
    virtual int getStreamCount() const = 0;
};

} // namespace cocos2d::hal
