/*
 * Feeds each step's output to the next, using the targets stored with the steps instead of the
 * caller's.
 */
#include "engine/kvimage/ConverterSequence.h"

#include "engine/kvimage/SurfaceData.h"

namespace kivo::image {

std::shared_ptr<SurfaceData> ConverterSequence::Convert(const SurfaceData &source, PixelFormat) const {
    std::shared_ptr<SurfaceData> result;
    for (const Step &step : steps_) {
        result = step.converter->Convert(result ? *result : source, step.target);
        if (!result) break;
    }
    // Null if there are no steps.
    return result;
}

} // namespace kivo::image
