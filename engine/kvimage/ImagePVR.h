#pragma once

#include "engine/kvimage/ContainerImage.h"
#include "engine/kvimage/SurfaceData.h"

namespace kivo::image {

// PowerVR texture files, version 3.
class ImagePVR : public ContainerImage {
public:
    static std::shared_ptr<ImagePVR> Load(SharedBytes data, uint32_t size);
    // Supports 2D, volume, and cube pyramids.
    static SharedBytes Save(const Pyramid &pyramid, uint32_t &size);

private:
    using ContainerImage::ContainerImage;
};

} // namespace kivo::image
