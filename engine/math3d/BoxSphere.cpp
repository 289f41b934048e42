#include "engine/math3d/BoxSphere.h"

#include "engine/common/NumberText.h"
#include "engine/math3d/RayTests.h"

#include <cmath>

namespace kivo::math3d {

namespace {

constexpr size_t kMaxNumber = 99; // characters

using Components = float[3];

} // namespace

bool BoxSphere::ContainsPoint(const Vector3 &point) const {
    const Vector3 low = center - half, high = center + half;
    return point.x >= low.x && point.x <= high.x && point.y >= low.y && point.y <= high.y && point.z >= low.z &&
           point.z <= high.z;
}

bool BoxSphere::IntersectsSegment(const Line3 &segment) const {
    const Components start = {segment.start.x, segment.start.y, segment.start.z};
    const Components vector = {segment.vector.x, segment.vector.y, segment.vector.z};
    const Vector3 min = center - half, max = center + half;
    const Components low = {min.x, min.y, min.z}, high = {max.x, max.y, max.z};

    for (int axis = 0; axis < 3; ++axis) {
        if (std::abs(vector[axis]) < kTolerance) continue;
        const auto isBetweenFaces = [&](int side, float t) {
            const float value = start[side] + t * vector[side];
            return low[side] < value && value < high[side];
        };
        for (const float face : {low[axis], high[axis]}) {
            const float t = (face - start[axis]) / vector[axis];
            if (t > 0 && t < 1 && isBetweenFaces((axis + 1) % 3, t) && isBetweenFaces((axis + 2) % 3, t)) return true;
        }
    }
    return false;
}

bool BoxSphere::SphereNearSegment(const Line3 &segment) const {
    return radius > DistanceToSegment(segment, center, true);
}

void BoxSphere::Merge(const BoxSphere &other) {
    const auto merge = [](float &center, float &half, float otherCenter, float otherHalf) {
        const float low = std::min(center - half, otherCenter - otherHalf);
        const float high = std::max(center + half, otherCenter + otherHalf);
        center = (low + high) / 2;
        half = (high - low) / 2;
    };
    merge(center.x, half.x, other.center.x, other.half.x);
    merge(center.y, half.y, other.center.y, other.half.y);
    merge(center.z, half.z, other.center.z, other.half.z);
}

common::ValueRead BoxSphere::Parse(std::string_view text) {
    // The separator after each number. Only its first character is compared, the others are skipped.
    static constexpr std::string_view separators[] = {",", ",", "),(", ",", ",", "),", ""};
    float values[std::size(separators)];
    bool isWhole = true;
    text.remove_prefix(std::min<size_t>(text.size(), 1)); // (
    for (size_t i = 0; i < std::size(separators); ++i) {
        const std::string_view separator = separators[i];
        const size_t end = separator.empty() ? text.size() : text.find(separator[0]);
        if (end == text.npos || end > kMaxNumber || end + separator.size() > text.size()) return {};
        double number = 0;
        isWhole &= common::ReadNumber(text.substr(0, end), number).isWhole;
        values[i] = float(number);
        text.remove_prefix(end + separator.size());
    }
    *this = {{values[0], values[1], values[2]}, {values[3], values[4], values[5]}, values[6]};
    return {true, isWhole};
}

} // namespace kivo::math3d
