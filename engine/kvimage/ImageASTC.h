#pragma once

#include "engine/kvimage/ContainerImage.h"
#include "engine/kvimage/SurfaceData.h"

namespace kivo::image {

// Files of a single ASTC picture, flat or with a depth. They report to be DDS files, which the UI kit relies on.
class ImageASTC : public ContainerImage {
public:
    static std::shared_ptr<ImageASTC> Load(SharedBytes data, uint32_t size);

private:
    using ContainerImage::ContainerImage;
};

} // namespace kivo::image
