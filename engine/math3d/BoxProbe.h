#pragma once

#include "engine/math3d/Line.h"

#include <algorithm>
#include <cfloat>

namespace kivo::math3d {

// A segment of finite numbers, made ready to be tested against many boxes. Hot.
class BoxProbe {
public:
    explicit BoxProbe(const Line3 &segment)
        : start_(segment.start), inverse_{Invert(segment.vector.x), Invert(segment.vector.y),
                                          Invert(segment.vector.z)} {}

    // Whether it does so up to the fraction `end`; `entry` is where first, 0 from inside.
    bool Meets(const Vector3 &min, const Vector3 &max, float end, float &entry) const {
        entry = 0;
        const auto narrow = [&](float a, float b) {
            entry = std::max(entry, std::min(a, b)), end = std::min(end, std::max(a, b));
        };
        narrow((min.x - start_.x) * inverse_.x, (max.x - start_.x) * inverse_.x);
        narrow((min.y - start_.y) * inverse_.y, (max.y - start_.y) * inverse_.y);
        narrow((min.z - start_.z) * inverse_.z, (max.z - start_.z) * inverse_.z);
        return entry <= end;
    }
    bool Meets(const Vector3 &min, const Vector3 &max, float end) const {
        float entry;
        return Meets(min, max, end, entry);
    }

private:
    static float Invert(float value) { return std::clamp(1 / value, -FLT_MAX, FLT_MAX); }

    Vector3 start_, inverse_;
};

} // namespace kivo::math3d
