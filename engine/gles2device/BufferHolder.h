#pragma once

#include "engine/gl/GL.h"
#include "engine/rm/ResourceTypes.h"

#include <span>

namespace kivo::device {

// The storage of one vertex or index buffer: a GL buffer, or ordinary memory for a small one, from which the draws read
// directly. Shared by the buffer and the render commands that use it; the last of them frees it, on any thread.
//
// Whoever calls has a context.
class BufferHolder {
public:
    // Up to here a buffer is ordinary memory.
    static constexpr uint32_t kLargestInMemory = 1024; // bytes

    // GL_ARRAY_BUFFER or GL_ELEMENT_ARRAY_BUFFER. Storage comes with CreateStorage.
    BufferHolder(gl::GLenum target, rm::ResourceUsage usage, uint32_t size);
    ~BufferHolder();
    BufferHolder(const BufferHolder &) = delete;
    BufferHolder &operator=(const BufferHolder &) = delete;

    void CreateStorage(const void *data); // the whole contents, or null
    // What leaves the buffer is refused, with an error in the log. `idle`: the GPU is through with the buffer, and the
    // driver need not find that out.
    void UpdateRange(uint32_t offset, uint32_t size, const void *data, bool discard, bool idle = false);
    void UpdateRanges(std::span<const rm::BufferRange> ranges, bool discard, bool idle = false);
    void *Map(rm::LockRange range, bool discard);
    void Unmap();
    void Read(void *to) const; // all of it

    // These two are for any thread. The first leaves an error in the log when it answers false.
    bool Holds(uint32_t offset, uint32_t size) const;
    uint32_t GetSize() const { return size_; }

    gl::GLuint GetName() const { return name_; } // 0: in memory
    // What draws add their byte offsets to.
    const std::byte *GetBase() const { return memory_.get(); }

private:
    void WriteRun(std::span<const rm::BufferRange> run, bool discard, bool idle);
    void Upload(std::span<const rm::BufferRange> run, bool discard);
    // `options`: GL_MAP bits beside that for writing.
    std::byte *MapRange(uint32_t offset, uint32_t size, gl::GLbitfield options);
    void UnmapRange();

    const gl::GLenum target_;
    const gl::GLenum usage_;
    const uint32_t size_; // bytes
    gl::GLuint name_ = 0;
    std::unique_ptr<std::byte[]> memory_;
};

} // namespace kivo::device
