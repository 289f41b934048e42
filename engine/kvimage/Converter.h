#pragma once

#include "engine/kvimage/PixelFormat.h"

#include <memory>

namespace kivo::image {

class SurfaceData;

// Converts pixels to another format. ConverterRegistry knows the formats that each converter supports. Thread-safe.
class Converter {
public:
    virtual ~Converter() = default;
    virtual std::shared_ptr<SurfaceData> Convert(const SurfaceData &source, PixelFormat target) const = 0;
};

} // namespace kivo::image
