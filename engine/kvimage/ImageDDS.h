#pragma once

#include "engine/kvimage/ContainerImage.h"
#include "engine/kvimage/SurfaceData.h"

namespace kivo::image {

// DirectDraw Surface files. The DX10 extension is only supported for reading.
class ImageDDS : public ContainerImage {
public:
    static std::shared_ptr<ImageDDS> Load(SharedBytes data, uint32_t size);
    // Supports 2D, volume, and cube pyramids in DXT formats and in colors of up to 32 bits. Returns null for all
    // others.
    static SharedBytes Save(const Pyramid &pyramid, uint32_t &size);

private:
    using ContainerImage::ContainerImage;
};

} // namespace kivo::image
