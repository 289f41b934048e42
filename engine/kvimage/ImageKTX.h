#pragma once

#include "engine/kvimage/ContainerImage.h"
#include "engine/kvimage/SurfaceData.h"

namespace kivo::image {

// Khronos texture files, version 1.1, with a separate alpha picture of our own in the key-value data.
class ImageKTX : public ContainerImage {
public:
    static std::shared_ptr<ImageKTX> Load(SharedBytes data, uint32_t size);
    // 2D and cube pyramids.
    static SharedBytes Save(const Pyramid &pyramid, uint32_t &size);

private:
    using ContainerImage::ContainerImage;
};

} // namespace kivo::image
