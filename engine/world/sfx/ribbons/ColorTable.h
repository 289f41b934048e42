#pragma once

#include "engine/world/track/KeyCurve.h"

namespace kivo::world {

// The entry of a table of evenly spaced samples that stands for a share from 0 to 1. Hot.
inline size_t FindSample(float share, size_t count) {
    constexpr float kLag = 0.48f; // entries; it keeps 1 within the table
    const float place = std::min(share, 1.f) * float(count) - kLag;
    return place > 0 ? size_t(int32_t(place)) : 0;
}

// A colour curve in steps, for the many points of a ribbon.
class ColorTable {
public:
    // The curve is borrowed.
    void Init(const ColorKeyCurve &curve, uint32_t count) {
        curve_ = &curve;
        colors_.resize(count);
        for (uint32_t i = 0; i < count; ++i) colors_[i] = curve.SampleNormalized(float(i) / float(count));
    }

    // At a share of the curve's span, and at one of its times. Hot.
    math3d::Color32 AtShare(float share) const { return colors_[FindSample(share, colors_.size())]; }
    math3d::Color32 AtTime(float time) const { return AtShare(curve_->NormalizedTime(time)); }

private:
    const ColorKeyCurve *curve_ = nullptr;
    std::vector<math3d::Color32> colors_;
};

} // namespace kivo::world
