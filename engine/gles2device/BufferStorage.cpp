/*
 * Holds the bytes of a vertex or index buffer either in ordinary memory, up to kMaxInMemorySize,
 * or in a GL buffer. CreateStorage decides which, and has to come before any other access to the
 * contents. Updates are checked by Holds, merged into runs by UpdateRanges and written by WriteRun
 * through a mapping, or by Upload where the driver cannot map. In memory, a mapping is just a
 * pointer into memory_, so both kinds share one path. Changes to a GL buffer end with
 * PublishGLWork.
 */
#include "engine/gles2device/BufferStorage.h"

#include "engine/common/log/LogPrint.h"
#include "engine/gl/GLEnumName.h"
#include "engine/gles2device/GLBindings.h"
#include "engine/gles2device/GLThread.h"

#include <cstring>

namespace kivo::device {

using namespace gl;

namespace {

GLenum ToGL(rm::ResourceUsage usage) {
    constexpr GLenum hints[] = {GL_STATIC_DRAW,  GL_STATIC_DRAW, GL_STATIC_READ, GL_DYNAMIC_DRAW,
                                GL_DYNAMIC_READ, GL_STREAM_DRAW, GL_STREAM_READ};
    // The value of the usage is the index; 7 and above fall back to GL_STATIC_DRAW.
    return uint32_t(usage) < std::size(hints) ? hints[uint32_t(usage)] : GL_STATIC_DRAW;
}

} // namespace

BufferStorage::BufferStorage(GLenum target, rm::ResourceUsage usage, uint32_t size)
    : target_(target), usage_(ToGL(usage)), size_(size) {}

BufferStorage::~BufferStorage() { DeleteGLObject(GLObject::Buffer, name_); }

void BufferStorage::CreateStorage(const void *data) {
    if (size_ <= kMaxInMemorySize) {
        // Not null even for size 0, so memory_ tells the two kinds of storage apart.
        memory_.reset(new std::byte[size_]);
        if (data && size_) std::memcpy(memory_.get(), data, size_);
        return;
    }
    glGenBuffers(1, &name_);
    BindBuffer(target_, name_);
    glBufferData(target_, size_, data, usage_);
    PublishGLWork();
}

bool BufferStorage::Holds(uint32_t offset, uint32_t size) const {
    // Added in 64 bits: offset 0xFFFFFFFF with size 2 would wrap to 1 in 32 bits and pass.
    if (uint64_t(offset) + size <= size_) return true;
    common::LogError("Update %s overflow! Offset %u, size %u, buffer size %u",
                     target_ == GL_ARRAY_BUFFER ? "vertexbuffer" : "indexbuffer", offset, size, size_);
    return false;
}

void BufferStorage::UpdateRange(uint32_t offset, uint32_t size, const void *data, bool discard, bool idle) {
    const rm::BufferRange range{offset, size, data};
    UpdateRanges({&range, 1}, discard, idle);
}

// Merges adjacent ranges into one write.
void BufferStorage::UpdateRanges(std::span<const rm::BufferRange> ranges, bool discard, bool idle) {
    size_t first = 0, count = 0;
    auto write = [&] {
        if (!count) return;
        WriteRun(ranges.subspan(first, count), discard, idle);
        count = 0;
        discard = false; // only the first write may discard the old contents
    };
    // Ranges (offset, size) of (0, 16), (16, 16) and (64, 8) become two runs, bytes 0 to 32 and 64
    // to 72.
    for (size_t i = 0; i < ranges.size(); ++i) {
        const rm::BufferRange &range = ranges[i];
        if (!range.data || !range.size || !Holds(range.offset, range.size)) {
            // A run is a subspan of the ranges, so a skipped one has to end it.
            write();
            continue;
        }
        if (count && range.offset != ranges[i - 1].offset + ranges[i - 1].size) write();
        if (!count++) first = i;
    }
    write();
    if (name_) PublishGLWork();
}

void BufferStorage::WriteRun(std::span<const rm::BufferRange> run, bool discard, bool idle) {
    const uint32_t offset = run.front().offset;
    const uint32_t size = run.back().offset + run.back().size - offset;
    if (!memory_ && !glMapBufferRange && !glMapBuffer) return Upload(run, discard);
    // A run has no gaps, so every byte of the mapped range is overwritten and its old contents can
    // go.
    GLbitfield options = discard ? GL_MAP_INVALIDATE_BUFFER_BIT : GL_MAP_INVALIDATE_RANGE_BIT;
    if (idle && !GetGLCaps().BUG_MapUnsynchronizedBit) options |= GL_MAP_UNSYNCHRONIZED_BIT;
    std::byte *to = MapRange(offset, size, options);
    if (!to) return;
    for (const rm::BufferRange &range : run) std::memcpy(to + (range.offset - offset), range.data, range.size);
    UnmapRange();
}

void BufferStorage::Upload(std::span<const rm::BufferRange> run, bool discard) {
    BindBuffer(target_, name_);
    // New storage lets the driver keep the old one for draws that still use it, instead of waiting
    // for them.
    if (discard) glBufferData(target_, size_, nullptr, usage_);
    for (const rm::BufferRange &range : run) glBufferSubData(target_, range.offset, range.size, range.data);
}

void *BufferStorage::Map(rm::LockRange range, bool discard) {
    if (!range.size || !Holds(range.offset, range.size)) return nullptr;
    // Without `discard` the old bytes stay, since the caller may write only some of the range.
    return MapRange(range.offset, range.size, discard ? GL_MAP_INVALIDATE_BUFFER_BIT : 0);
}

void BufferStorage::Unmap() {
    if (!name_) return;
    UnmapRange();
    PublishGLWork();
}

void BufferStorage::Read(void *to) const {
    if (memory_) return void(std::memcpy(to, memory_.get(), size_));
    BindBuffer(target_, name_);
    glGetBufferSubData(target_, 0, size_, to);
}

std::byte *BufferStorage::MapRange(uint32_t offset, uint32_t size, GLbitfield options) {
    if (memory_) return memory_.get() + offset;
    BindBuffer(target_, name_);
    if (glMapBufferRange) {
        const GLbitfield access = GL_MAP_WRITE_BIT | options;
        if (void *data = glMapBufferRange(target_, offset, size, access)) return static_cast<std::byte *>(data);
        const GLenum error = glGetError();
        common::LogError("glMapBufferRange(%s, %u, %u, 0x%x) on object %u failed! ErrorCode 0x%4x(%s)",
                         GLEnumName(target_), offset, size, access, name_, error, GLEnumName(error));
        return nullptr;
    }
    if (!glMapBuffer) return nullptr;
    // glMapBuffer takes no options and maps the whole buffer, so new storage stands in for the
    // discard, and the offset is added below.
    if (options & GL_MAP_INVALIDATE_BUFFER_BIT) glBufferData(target_, size_, nullptr, usage_);
    void *data = glMapBuffer(target_, GL_WRITE_ONLY);
    return data ? static_cast<std::byte *>(data) + offset : nullptr;
}

void BufferStorage::UnmapRange() {
    if (!name_) return;
    // Another buffer may have been bound since Map.
    BindBuffer(target_, name_);
    if (!glUnmapBuffer(target_)) common::LogError("glUnmapBuffer Failed!");
}

} // namespace kivo::device
