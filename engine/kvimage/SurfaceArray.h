#pragma once

#include "engine/kvimage/SlicedMipmap.h"

namespace kivo::image {

// 2D images of the same size and format in one block of memory. GetDepth is the number of layers.
class SurfaceArray : public SlicedMipmap {
public:
    // If the volume cannot be split or the surfaces do not match, logs an error and creates an array without layers.
    explicit SurfaceArray(std::shared_ptr<VolumeData> volume);
    explicit SurfaceArray(const std::vector<std::shared_ptr<Surface>> &layers);

    ImageShape GetType() const override { return ImageShape::SurfaceArray; }
    bool Downsample() override;
    std::shared_ptr<Mipmap> CreateNextMip() const override;
    bool ResizeToPowerOfTwo() override;
    std::shared_ptr<Mipmap> CreateConverted(PixelFormat format) const override;

private:
    void CheckLayers() const;
};

} // namespace kivo::image
