#pragma once

#include "engine/kvimage/ContainerImage.h"
#include "engine/kvimage/SurfaceData.h"

namespace kivo::image {

// ASTC files, which contain a single 2D or 3D image. GetFileType returns DDS, because the UI relies on that.
class ImageASTC : public ContainerImage {
public:
    static std::shared_ptr<ImageASTC> Load(SharedBytes data, uint32_t size);

private:
    using ContainerImage::ContainerImage;
};

} // namespace kivo::image
