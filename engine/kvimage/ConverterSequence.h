#pragma once

#include "engine/kvimage/Converter.h"

#include <vector>

namespace kivo::image {

// Runs converters one after the other. Only keeps one intermediate image at a time.
class ConverterSequence : public Converter {
public:
    void AddStep(PixelFormat target, std::shared_ptr<const Converter> converter) {
        steps_.push_back({target, std::move(converter)});
    }
    std::shared_ptr<SurfaceData> Convert(const SurfaceData &source, PixelFormat target) const override;

private:
    struct Step {
        PixelFormat target;
        std::shared_ptr<const Converter> converter;
    };
    std::vector<Step> steps_;
};

} // namespace kivo::image
