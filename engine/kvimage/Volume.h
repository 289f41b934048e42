#pragma once

#include "engine/kvimage/SlicedMipmap.h"

namespace kivo::image {

// A 3D image. Its slices are surfaces, unless it is compressed in 3D blocks. Smaller levels cannot be generated: they
// are loaded from files.
class Volume : public SlicedMipmap {
public:
    explicit Volume(std::shared_ptr<VolumeData> volume) : SlicedMipmap(std::move(volume)) {}
    explicit Volume(const std::vector<std::shared_ptr<Surface>> &slices) : SlicedMipmap(slices) {}

    uint32_t GetPitch() const { return GetVolume() ? GetVolume()->GetPitch() : 0; }
    uint32_t GetSlicePitch() const { return GetVolume() ? GetVolume()->GetSlicePitch() : 0; }

    ImageShape GetType() const override { return ImageShape::Volume; }
    bool Downsample() override { return false; }
    std::shared_ptr<Mipmap> CreateNextMip() const override { return nullptr; }
    bool ResizeToPowerOfTwo() override { return false; }
    std::shared_ptr<Mipmap> CreateConverted(PixelFormat format) const override;
};

} // namespace kivo::image
