#pragma once

#include "engine/kvimage/ContainerImage.h"
#include "engine/kvimage/SurfaceData.h"

namespace kivo::image {

// DirectDraw Surface files, with the DX10 extension when reading.
class ImageDDS : public ContainerImage {
public:
    static std::shared_ptr<ImageDDS> Load(SharedBytes data, uint32_t size);
    // 2D, volume and cube pyramids in DXT formats and in colours of up to 32 bits; empty for all else.
    static SharedBytes Save(const Pyramid &pyramid, uint32_t &size);

private:
    using ContainerImage::ContainerImage;
};

} // namespace kivo::image
