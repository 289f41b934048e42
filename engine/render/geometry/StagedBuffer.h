#pragma once

#include "engine/rm/ResourceTypes.h"

#include <cstdlib>

namespace kivo::rm {
class KVResource;
}

namespace kivo::render {

// A vertex or index buffer that is filled from front to back in main memory, and uploaded to the device in one piece.
// The memory is zeroed at first and never moves, except for Map. Main thread.
class StagedBuffer {
public:
    StagedBuffer(rm::ResourceType type, uint32_t size);
    ~StagedBuffer() { Unmap(); }
    StagedBuffer(const StagedBuffer &) = delete;
    StagedBuffer &operator=(const StagedBuffer &) = delete;

    std::byte *GetData() const { return mapped_ ? mapped_ : data_.get(); }
    uint32_t GetSize() const { return size_; } // bytes; 0 if the allocation failed
    uint32_t GetUsed() const { return used_; }

    // Always false between the end of a mapping and the next Reset.
    bool HasRoom(uint64_t bytes) const { return bytes <= size_ - used_ && (!mapped_ || isMappingOpen_); }
    // Reserves space and returns its offset. Call HasRoom first.
    uint32_t Take(uint32_t bytes) { return (used_ += bytes) - bytes; }
    // Frees all reserved space.
    void Reset() {
        Unmap();
        mapped_ = nullptr;
        used_ = sent_ = 0;
    }
    // Call after Reset. If the device allows it, GetData returns the device's own memory until the next Reset, which
    // saves a copy. Write to it only before the first Flush, and never read it.
    void Map();
    bool IsMapped() const { return mapped_ != nullptr; }
    // Call after changing data that was already uploaded.
    void Invalidate() { sent_ = 0; }

    // Empty until CreateDeviceBuffer.
    const std::shared_ptr<rm::KVResource> &GetDeviceBuffer() const { return buffer_; }
    // Returns true immediately if the buffer exists.
    bool CreateDeviceBuffer();
    void ReleaseDeviceBuffer();
    // Uploads reserved data that has not been uploaded yet. Returns false if there is no device buffer for it. Hot path
    // if there is nothing to do.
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
    std::byte *mapped_ = nullptr; // stays set after unmapping, because offsets are computed from it
    bool isMappingOpen_ = false;
    std::shared_ptr<rm::KVResource> buffer_;
};

// Describes a buffer for vertices or 16-bit indices. `size` is in bytes.
rm::ResourceDesc DescribeBuffer(rm::ResourceType type, uint32_t size);

} // namespace kivo::render
