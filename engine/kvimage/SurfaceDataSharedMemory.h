#pragma once

#include "engine/kvimage/SurfaceData.h"

namespace kivo::image {

// Refers to pixels in a shared block of memory, and keeps the block alive. Images from files have one of these for each
// level, face, and slice.
class SurfaceDataSharedMemory : public MemorySurfaceData {
public:
    // The block must contain the whole image from `offset` on. This is not checked. Returns null if the image has no
    // size.
    static std::shared_ptr<SurfaceDataSharedMemory> Create(SharedBytes memory, size_t offset, PixelFormat format,
                                                           uint32_t width, uint32_t height, uint32_t alignShift);

    // Returns another view of the same bytes. If the pixel size is different, a row contains as many pixels as fit into
    // it.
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
