#pragma once

#include "engine/math3d/Vector.h"
#include "engine/render/geometry/IPrimitives.h"

#include <memory>

// Batches of the renderer's primitives that objects of the world keep.
namespace kivo::world {

struct PrimitivesReleaser {
    void operator()(render::IPrimitives *primitives) const;
};
using PrimitivesPtr = std::unique_ptr<render::IPrimitives, PrimitivesReleaser>;

// `format` is of render::VertexMask. Null when the renderer has no device.
PrimitivesPtr CreatePrimitives(render::PrimitiveKind kind, uint32_t format);

// The corners of a box from -1 to 1, first those of its far face, and the pairs of them that are its edges.
inline constexpr math3d::Vector3 kBoxCorners[] = {{1, 1, 1},  {-1, 1, 1},  {-1, -1, 1},  {1, -1, 1},
                                                  {1, 1, -1}, {-1, 1, -1}, {-1, -1, -1}, {1, -1, -1}};
inline constexpr uint16_t kBoxEdges[] = {0, 1, 1, 2, 2, 3, 3, 0, 4, 5, 5, 6, 6, 7, 7, 4, 0, 4, 1, 5, 2, 6, 3, 7};

// Twelve coloured lines in the world's space.
PrimitivesPtr CreateBoxLinePrimitives();
// Makes those the box's edges, in green.
void DrawBoxEdges(const AABB &box, render::IPrimitives &lines);

} // namespace kivo::world
