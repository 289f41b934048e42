#pragma once

#include "engine/gl/GL.h"
#include "engine/rm/ResourceTypes.h"

#include <span>

namespace kivo::device {

// The storage of a vertex or index buffer: a GL buffer, or main memory if it is small. Draw calls read from it
// directly. Shared by the buffer and the render commands that use it. The last owner frees it, on any thread.
//
// Unless noted otherwise, the calling thread needs a GL context.
class BufferStorage {
public:
    // Buffers up to this size are kept in main memory.
    static constexpr uint32_t kMaxInMemorySize = 1024; // bytes

    // `target` is GL_ARRAY_BUFFER or GL_ELEMENT_ARRAY_BUFFER. Call CreateStorage before use.
    BufferStorage(gl::GLenum target, rm::ResourceUsage usage, uint32_t size);
    ~BufferStorage();
    BufferStorage(const BufferStorage &) = delete;
    BufferStorage &operator=(const BufferStorage &) = delete;

    void CreateStorage(const void *data); // the whole contents, or null
    // Ranges that exceed the buffer are skipped, with an error in the log. `idle` means that the GPU no longer uses the
    // buffer, so the driver need not synchronize.
    void UpdateRange(uint32_t offset, uint32_t size, const void *data, bool discard, bool idle = false);
    void UpdateRanges(std::span<const rm::BufferRange> ranges, bool discard, bool idle = false);
    void *Map(rm::LockRange range, bool discard);
    void Unmap();
    void Read(void *to) const; // copies the whole buffer

    // These two can be called on any thread. Holds() logs an error if the range exceeds the buffer.
    bool Holds(uint32_t offset, uint32_t size) const;
    uint32_t GetSize() const { return size_; }

    gl::GLuint GetName() const { return name_; } // 0: in memory
    // Draw calls add their byte offsets to this address. Null for a GL buffer.
    const std::byte *GetBase() const { return memory_.get(); }

private:
    void WriteRun(std::span<const rm::BufferRange> run, bool discard, bool idle);
    void Upload(std::span<const rm::BufferRange> run, bool discard);
    // `options` are GL_MAP flags in addition to GL_MAP_WRITE_BIT.
    std::byte *MapRange(uint32_t offset, uint32_t size, gl::GLbitfield options);
    void UnmapRange();

    const gl::GLenum target_;
    const gl::GLenum usage_;
    const uint32_t size_; // bytes
    gl::GLuint name_ = 0;
    std::unique_ptr<std::byte[]> memory_;
};

} // namespace kivo::device
