#pragma once

#include "engine/common/Truncate.h"
#include "engine/math3d/Vector.h"

#include <algorithm>
#include <cmath>
#include <compare>

namespace kivo::detour {

using math3d::Vector3;

// Nothing lies farther out. The library squares distances, and finds no nearest edge once they are infinite.
inline constexpr float kFarthest = 1e9f;

inline bool IsWithinLimits(float number) { return std::abs(number) <= kFarthest; }
inline bool IsWithinLimits(const Vector3 &v) {
    return IsWithinLimits(v.x) && IsWithinLimits(v.y) && IsWithinLimits(v.z);
}

inline Vector3 ToVector(const float *xyz) { return {xyz[0], xyz[1], xyz[2]}; }

// Tile (x, y) reaches from x and y tile sizes along the world's x and z, to one more.
struct Cell {
    static constexpr int kFarthest = 1 << 29; // sums of two fit an int

    int x = 0, y = 0;

    auto operator<=>(const Cell &) const = default;
    // Of a whole number, however large; 0 for what is no number.
    static int Cut(float whole) { return common::TruncateWithin(whole, -kFarthest, kFarthest); }
    static Cell At(const Vector3 &place, float tileSize) {
        return {Cut(std::floor(place.x / tileSize)), Cut(std::floor(place.z / tileSize))};
    }
};

// Both ends belong to it.
struct CellRange {
    Cell first, last = {-1, -1};

    bool operator==(const CellRange &) const = default;
    // Those whose inside the box reaches.
    static CellRange Under(const Vector3 &min, const Vector3 &max, float tileSize) {
        return {Cell::At(min, tileSize),
                {Cell::Cut(std::ceil(max.x / tileSize)) - 1, Cell::Cut(std::ceil(max.z / tileSize)) - 1}};
    }
    bool Contains(Cell cell) const {
        return cell.x >= first.x && cell.x <= last.x && cell.y >= first.y && cell.y <= last.y;
    }
    bool Contains(const CellRange &other) const { return Contains(other.first) && Contains(other.last); }
    int64_t Count() const { return int64_t(std::max(last.x - first.x + 1, 0)) * std::max(last.y - first.y + 1, 0); }
};

} // namespace kivo::detour
