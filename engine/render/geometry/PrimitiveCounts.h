#pragma once

#include "engine/device/DrawParam.h"

namespace kivo::render {

// Unknown types become points. The functions below support only the types that this function returns.
constexpr device::PrimitiveType ToKnownType(device::PrimitiveType type) {
    return type <= device::PrimitiveType::TriangleFan ? type : device::PrimitiveType::PointList;
}

// How many indices primitives need. Without an index buffer, how many vertices.
struct PrimitiveCost {
    uint8_t each;
    uint8_t extra; // for the first one of a strip or fan
};
inline constexpr PrimitiveCost kPrimitiveCosts[] = {{1, 0}, {2, 0}, {1, 1}, {3, 0}, {1, 2}, {1, 2}};
constexpr PrimitiveCost GetCost(device::PrimitiveType type) { return kPrimitiveCosts[uint32_t(type)]; }

constexpr uint64_t IndicesForPrimitives(device::PrimitiveType type, uint64_t primitives) {
    return primitives * GetCost(type).each + GetCost(type).extra;
}
constexpr uint32_t PrimitivesForIndices(device::PrimitiveType type, uint32_t indices) {
    return indices > GetCost(type).extra ? (indices - GetCost(type).extra) / GetCost(type).each : 0;
}
// True for lists, whose primitives are independent, so that two adjacent lists can be drawn as one.
constexpr bool IsList(device::PrimitiveType type) { return GetCost(type).extra == 0; }

} // namespace kivo::render
