#pragma once

#include "engine/kvimage/ContainerImage.h"
#include "engine/kvimage/SurfaceData.h"

namespace kivo::image {

// PKM files, version 10, which contain a single ETC1 image.
class ImagePKM : public ContainerImage {
public:
    static std::shared_ptr<ImagePKM> Load(SharedBytes data, uint32_t size);

private:
    using ContainerImage::ContainerImage;
};

} // namespace kivo::image
