#pragma once

#include "engine/common/Truncate.h"
#include "engine/math3d/Vector.h"

#include <algorithm>
#include <cmath>
#include <compare>

namespace kivo::detour {

using math3d::Vector3;

// The largest valid coordinate. The Detour library squares distances, and finds no nearest edge if they become
// infinite.
inline constexpr float kMaxCoordinate = 1e9f;

inline bool IsWithinLimits(float number) { return std::abs(number) <= kMaxCoordinate; }
inline bool IsWithinLimits(const Vector3 &v) {
    return IsWithinLimits(v.x) && IsWithinLimits(v.y) && IsWithinLimits(v.z);
}

inline Vector3 ToVector(const float *xyz) { return {xyz[0], xyz[1], xyz[2]}; }

// Index of a tile. Tile (x, y) covers x to x + 1 tile sizes along the x axis, and y to y + 1 along the z axis.
struct Cell {
    static constexpr int kMaxCoordinate = 1 << 29; // the sum of two still fits into an int

    int x = 0, y = 0;

    auto operator<=>(const Cell &) const = default;
    // Converts a whole number and limits it to this range. Returns 0 for NaN.
    static int Clamp(float whole) { return common::TruncateWithin(whole, -kMaxCoordinate, kMaxCoordinate); }
    static Cell At(const Vector3 &position, float tileSize) {
        return {Clamp(std::floor(position.x / tileSize)), Clamp(std::floor(position.z / tileSize))};
    }
};

// Both ends are included.
struct CellRange {
    Cell first, last = {-1, -1};

    bool operator==(const CellRange &) const = default;
    // Returns the cells that the box overlaps. Cells that it only touches with its upper sides are not included.
    static CellRange Under(const Vector3 &min, const Vector3 &max, float tileSize) {
        return {Cell::At(min, tileSize),
                {Cell::Clamp(std::ceil(max.x / tileSize)) - 1, Cell::Clamp(std::ceil(max.z / tileSize)) - 1}};
    }
    bool Contains(Cell cell) const {
        return cell.x >= first.x && cell.x <= last.x && cell.y >= first.y && cell.y <= last.y;
    }
    bool Contains(const CellRange &other) const { return Contains(other.first) && Contains(other.last); }
    int64_t Count() const { return int64_t(std::max(last.x - first.x + 1, 0)) * std::max(last.y - first.y + 1, 0); }
};

} // namespace kivo::detour
