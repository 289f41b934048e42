#pragma once

#include "engine/kvimage/ContainerImage.h"
#include "engine/kvimage/SurfaceData.h"

namespace kivo::image {

// Khronos texture files, version 1.1. As our own extension, the key-value data can contain a separate alpha image.
class ImageKTX : public ContainerImage {
public:
    static std::shared_ptr<ImageKTX> Load(SharedBytes data, uint32_t size);
    // Supports 2D and cube pyramids.
    static SharedBytes Save(const Pyramid &pyramid, uint32_t &size);

private:
    using ContainerImage::ContainerImage;
};

} // namespace kivo::image
