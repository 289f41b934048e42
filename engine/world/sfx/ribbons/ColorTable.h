#pragma once

#include "engine/world/track/KeyCurve.h"

namespace kivo::world {

// Index of the entry for a position from 0 to 1, in a table of evenly spaced samples. Hot path.
inline size_t FindSample(float share, size_t count) {
    constexpr float kLag = 0.48f; // entries; keeps position 1 inside the table
    const float position = std::min(share, 1.f) * float(count) - kLag;
    return position > 0 ? size_t(int32_t(position)) : 0;
}

// A table of samples from a color curve, for the many points of a ribbon.
class ColorTable {
public:
    // The curve must outlive the table.
    void Init(const ColorKeyCurve &curve, uint32_t count) {
        curve_ = &curve;
        colors_.resize(count);
        for (uint32_t i = 0; i < count; ++i) colors_[i] = curve.SampleNormalized(float(i) / float(count));
    }

    // Look up by position on the curve (0 to 1), or by its own time. Hot path.
    math3d::Color32 AtFraction(float share) const { return colors_[FindSample(share, colors_.size())]; }
    math3d::Color32 AtTime(float time) const { return AtFraction(curve_->NormalizedTime(time)); }

private:
    const ColorKeyCurve *curve_ = nullptr;
    std::vector<math3d::Color32> colors_;
};

} // namespace kivo::world
