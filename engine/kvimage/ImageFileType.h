#pragma once

#include <cstdint>

namespace kivo::image {

enum class ImageFileType : int32_t {
    Unknown,
    BMP,
    JPG,
    PNG,
    TGA,
    GIF,
    WEBP,
    DDS,
    KTX,
    PKM,
    PVR,
    ASTC,
    CompBlks,
};

} // namespace kivo::image
