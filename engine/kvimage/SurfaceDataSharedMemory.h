#pragma once

#include "engine/kvimage/SurfaceData.h"

namespace kivo::image {

// A view of pixels inside a shared block, which it keeps alive. Images that come from files have one for each
// level, face and slice.
class SurfaceDataSharedMemory : public MemorySurfaceData {
public:
    // The block must hold the whole picture from `offset` on; its length is not known here. Empty when the picture
    // has no size.
    static std::shared_ptr<SurfaceDataSharedMemory> Create(SharedBytes memory, size_t offset, PixelFormat format,
                                                           uint32_t width, uint32_t height, uint32_t alignShift);

    // Another view of the same bytes. With pixels of another size, a row holds as many as fit in it.
    std::shared_ptr<SurfaceDataSharedMemory> Reinterpret(PixelFormat format) const;

    SurfaceDataSharedMemory(SharedBytes memory, size_t offset, uint32_t size, PixelFormat format, uint32_t width,
                            uint32_t height, uint32_t pitch)
        : MemorySurfaceData(memory.get() + offset, size, format, width, height, pitch), memory_(std::move(memory)),
          offset_(offset) {}

private:
    SharedBytes memory_;
    size_t offset_;
};

} // namespace kivo::image
