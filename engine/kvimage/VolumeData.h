#pragma once

#include "engine/kvimage/SurfaceData.h"

#include <span>
#include <vector>

namespace kivo::image {

// The pixels of a 3D image in a shared block of memory, slice after slice. Formats with 3D blocks have no separate
// slices.
class VolumeData {
public:
    // The block must contain the whole volume from `offset` on. This is not checked. Returns null if the volume has no
    // size.
    static std::shared_ptr<VolumeData> Create(SharedBytes memory, size_t offset, PixelFormat format, uint32_t width,
                                              uint32_t height, uint32_t depth, uint32_t alignShift);
    // Copies slices of the same size and format into a new volume, with rows aligned to 4 bytes.
    static std::shared_ptr<VolumeData> Join(std::span<const std::shared_ptr<SurfaceData>> slices);

    uint8_t *GetData() { return memory_.get() + offset_; }
    const uint8_t *GetData() const { return memory_.get() + offset_; }
    uint32_t GetSize() const { return size_; }
    PixelFormat GetPixelFormat() const { return format_; }
    uint32_t GetWidth() const { return width_; }
    uint32_t GetHeight() const { return height_; }
    uint32_t GetDepth() const { return depth_; }
    uint32_t GetPitch() const { return pitch_; }           // 0: block-compressed
    uint32_t GetSlicePitch() const { return slicePitch_; } // 0: not sliceable
    bool IsSliceable() const { return !format_.HasVolumeBlocks(); }
    const std::vector<std::shared_ptr<SurfaceData>> &GetSlices() const { return slices_; }
    std::shared_ptr<SurfaceData> GetSlice(uint32_t index) const {
        return index < slices_.size() ? slices_[index] : nullptr;
    }

    // Interprets the same bytes as another format, which must have the same pixel size.
    bool SetPixelFormat(PixelFormat format);
    std::shared_ptr<VolumeData> Convert(PixelFormat format) const;
    // Reverses the order of the slices.
    bool FlipDepth();

    VolumeData(SharedBytes memory, size_t offset, PixelFormat format, uint32_t width, uint32_t height, uint32_t depth)
        : memory_(std::move(memory)), offset_(offset), format_(format), width_(width), height_(height), depth_(depth) {}

private:
    SharedBytes memory_;
    size_t offset_;
    PixelFormat format_;
    uint32_t width_, height_, depth_;
    uint32_t size_ = 0, pitch_ = 0, slicePitch_ = 0;
    std::vector<std::shared_ptr<SurfaceData>> slices_;
};

} // namespace kivo::image
