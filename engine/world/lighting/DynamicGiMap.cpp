/*
 * Loads boxes of baked light from bytes and averages their cells around an object. Loading checks
 * the counts and probe indices, so that sampling can index the arrays without checks of its own.
 * Sampling shrinks the object's box, picks the first volume that meets it, and weights each
 * touched cell by its overlap. Cells hold probe indices, so several can share one probe of six
 * colors, which are stored as halves and widened when read.
 */
#include "engine/world/lighting/DynamicGiMap.h"

#include "engine/common/ByteReader.h"
#include "engine/common/log/LogPrint.h"
#include "engine/world/lighting/FiniteHalf.h"

#include <algorithm>
#include <cmath>

namespace kivo::world {

using common::ByteReader;
using math3d::Vector3;

namespace {

constexpr float kSampledShare = 0.3f; // of a box's size
constexpr size_t kHalvesOfProbe = 18;

float ReadFinite(ByteReader &in) {
    const float value = in.Read<float>();
    if (!std::isfinite(value)) in.Fail();
    return value;
}

Vector3 ReadPoint(ByteReader &in) { return {ReadFinite(in), ReadFinite(in), ReadFinite(in)}; }

// The cells along one axis that an interval touches; at least one.
struct CellRange {
    float low, high; // in cells
    uint32_t first, last;

    CellRange(float from, float to, uint32_t count) : low(from), high(to) {
        // Negative positions and NaN give cell 0, and positions past the end give the last cell.
        // The clamp uses double because float can't hold every large count and could round up past
        // the last cell. The interval 1.5 to 3.2 of 4 cells gives cells 1 to 3 with overlaps 0.5,
        // 1 and 0.2.
        const auto cellOf = [&](double at) { return at > 0 ? uint32_t(std::min(at, count - 1.0)) : 0; };
        first = cellOf(low);
        last = cellOf(high);
    }
    float GetOverlap(uint32_t cell) const {
        return std::clamp(high - float(cell), 0.f, 1.f) - std::clamp(low - float(cell), 0.f, 1.f);
    }
};

} // namespace

// --- Loading

bool DynamicGiMap::Volume::Read(ByteReader &in, Colors format) {
    const Vector3 low = ReadPoint(in), high = ReadPoint(in);
    bounds.SetMinMax(low, high);
    cellSize = ReadFinite(in);
    uint64_t cellCount = 1;
    for (uint32_t &count : size)
        if (__builtin_mul_overflow(cellCount, count = in.Read<uint32_t>(), &cellCount)) in.Fail();
    const uint64_t halfCount = 3 * uint64_t(in.Read<uint32_t>());
    const uint64_t colorBytes = halfCount * (format == Colors::Halves ? sizeof(uint16_t) : sizeof(float));
    // Compares both array sizes with the bytes that are left before anything is resized, so a
    // corrupt count can't cause a huge allocation.
    if (!in.Ok() || cellSize <= 0 || cellCount == 0 || cellCount > in.Remaining() / sizeof(uint32_t) ||
        colorBytes > in.Remaining())
        return false;

    probes.resize(cellCount);
    // Only complete probes count: 39 halves hold two, so 0 and 1 are the valid indices.
    for (uint32_t &probe : probes)
        if ((probe = in.Read<uint32_t>()) >= halfCount / kHalvesOfProbe) return false;
    colors.resize(halfCount);
    for (uint16_t &half : colors)
        half = format == Colors::Halves ? in.Read<uint16_t>() : FloatToFiniteHalf(in.Read<float>());
    return in.Ok();
}

bool DynamicGiMap::Load(std::span<const uint8_t> bytes, Colors colors) {
    ByteReader in(bytes);
    std::vector<Volume> volumes;
    const auto count = in.Read<uint32_t>();
    // Data that ends right after the count is rejected, even if the count is 0.
    bool isSound = in.Remaining() > 0 && in.Ok();
    while (isSound && volumes.size() < count) isSound = volumes.emplace_back().Read(in, colors);
    if (isSound)
        volumes_ = std::move(volumes);
    else
        common::LogWarning("invalied dynamic GI map data\n");
    return isSound;
}

// --- Sampling

DynamicGiMap::Cube DynamicGiMap::Volume::GetCell(uint32_t x, uint32_t y, uint32_t z) const {
    const uint16_t *half = &colors[kHalvesOfProbe * probes[x + (y + size_t(z) * size[1]) * size[0]]];
    Cube cube;
    for (Vector3 &side : cube) {
        side = {FiniteHalfToFloat(half[0]), FiniteHalfToFloat(half[1]), FiniteHalfToFloat(half[2])};
        half += 3;
    }
    return cube;
}

DynamicGiMap::Cube DynamicGiMap::Volume::Sample(const AABB &query) const {
    const auto along = [&](float Vector3::*axis, uint32_t count) {
        const float origin = bounds.min.*axis;
        return CellRange((query.min.*axis - origin) / cellSize, (query.max.*axis - origin) / cellSize, count);
    };
    const CellRange xs = along(&Vector3::x, size[0]), ys = along(&Vector3::y, size[1]),
                    zs = along(&Vector3::z, size[2]);
    Cube sum;
    float total = 0;
    for (uint32_t z = zs.first; z <= zs.last; ++z) {
        for (uint32_t y = ys.first; y <= ys.last; ++y) {
            for (uint32_t x = xs.first; x <= xs.last; ++x) {
                const float weight = xs.GetOverlap(x) * ys.GetOverlap(y) * zs.GetOverlap(z);
                const Cube cell = GetCell(x, y, z);
                for (size_t side = 0; side < sum.size(); ++side) sum[side] = sum[side] + cell[side] * weight;
                total += weight;
            }
        }
    }
    // A flat box has no overlap with any cell.
    if (!std::isnormal(total)) return GetCell(xs.first, ys.first, zs.first);
    // Divides by the weight that was found, not by the size of the query, so a box that is partly
    // outside the volume doesn't get darker.
    for (Vector3 &side : sum) side = side * (1 / total);
    return sum;
}

DynamicGiMap::Cube DynamicGiMap::Sample(const AABB &box) const {
    const Vector3 center = box.GetCenter(), reach = box.half * kSampledShare;
    const AABB query = {center + reach, center - reach, reach};
    // Where volumes overlap, the order in the file decides.
    for (const Volume &volume : volumes_)
        if (volume.bounds.Intersects(query)) return volume.Sample(query);
    return defaultRadiance_;
}

} // namespace kivo::world
