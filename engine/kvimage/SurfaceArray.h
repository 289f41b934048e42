#pragma once

#include "engine/kvimage/SlicedMipmap.h"

namespace kivo::image {

// 2D pictures of one size and format, which lie in one block. GetDepth is the number of layers.
class SurfaceArray : public SlicedMipmap {
public:
    // Without layers, and logged, when the volume can't be sliced or the surfaces do not fit together.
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
