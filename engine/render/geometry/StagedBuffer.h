#pragma once

#include "engine/rm/ResourceTypes.h"

#include <cstdlib>

namespace kivo::rm {
class KVResource;
}

namespace kivo::render {

// A vertex or index buffer that is written in ordinary memory, front to back, and sent to the device in one piece. The
// memory begins as zeros and never moves, unless it is mapped. Main thread.
class StagedBuffer {
public:
    StagedBuffer(rm::ResourceType type, uint32_t size);
    ~StagedBuffer() { Unmap(); }
    StagedBuffer(const StagedBuffer &) = delete;
    StagedBuffer &operator=(const StagedBuffer &) = delete;

    std::byte *GetData() const { return mapped_ ? mapped_ : data_.get(); }
    uint32_t GetSize() const { return size_; } // bytes; 0 when the heap has refused
    uint32_t GetUsed() const { return used_; }

    // None once a mapping is closed.
    bool HasRoom(uint64_t bytes) const { return bytes <= size_ - used_ && (!mapped_ || isMappingOpen_); }
    // After HasRoom; answers their offset.
    uint32_t Take(uint32_t bytes) { return (used_ += bytes) - bytes; }
    // Nothing is in use.
    void Reset() {
        Unmap();
        mapped_ = nullptr;
        used_ = sent_ = 0;
    }
    // After Reset: until the next one, GetData is the device's own memory if that can be had now, which saves the copy.
    // It may be written up to the first Flush, and is never read.
    void Map();
    bool IsMapped() const { return mapped_ != nullptr; }
    // What was sent has been written again.
    void Invalidate() { sent_ = 0; }

    // Empty until it is created.
    const std::shared_ptr<rm::KVResource> &GetDeviceBuffer() const { return buffer_; }
    // True at once when it is there.
    bool CreateDeviceBuffer();
    void ReleaseDeviceBuffer();
    // Sends what is in use and has not been sent; false when there is no device buffer for it. Hot if there is nothing.
    bool Flush() { return sent_ == used_ || Send(); }

private:
    struct Free {
        void operator()(std::byte *data) const { std::free(data); }
    };

    bool Send();
    void Unmap();

    const rm::ResourceType type_;
    const std::unique_ptr<std::byte, Free> data_;
    const uint32_t size_;
    uint32_t used_ = 0;
    uint32_t sent_ = 0;
    std::byte *mapped_ = nullptr; // still where it was once it is closed, for the sake of offsets
    bool isMappingOpen_ = false;
    std::shared_ptr<rm::KVResource> buffer_;
};

// Vertices or 16-bit indices.
rm::ResourceDesc DescribeBuffer(rm::ResourceType type, uint32_t size);

} // namespace kivo::render
