#pragma once

#include "engine/kvimage/PixelFormat.h"

#include <memory>

namespace kivo::image {

class SurfaceData;

// Turns pixels of one format into new pixels of another. Which formats it is for, the registry knows. One object
// serves all threads.
class Converter {
public:
    virtual ~Converter() = default;
    virtual std::shared_ptr<SurfaceData> Convert(const SurfaceData &source, PixelFormat target) const = 0;
};

} // namespace kivo::image
