#pragma once

#include "engine/math3d/Vector.h"
#include "engine/render/geometry/IPrimitives.h"

#include <memory>

// Owning pointer to a batch of the renderer's primitives.
namespace kivo::world {

struct PrimitivesReleaser {
    void operator()(render::IPrimitives *primitives) const;
};
using PrimitivesPtr = std::unique_ptr<render::IPrimitives, PrimitivesReleaser>;

// `format` has bits of render::VertexMask. Null if the renderer has no device.
PrimitivesPtr CreatePrimitives(render::PrimitiveKind kind, uint32_t format);

// The corners of a box from -1 to 1, starting with the far face, and the pairs of corners that are its edges.
inline constexpr math3d::Vector3 kBoxCorners[] = {{1, 1, 1},  {-1, 1, 1},  {-1, -1, 1},  {1, -1, 1},
                                                  {1, 1, -1}, {-1, 1, -1}, {-1, -1, -1}, {1, -1, -1}};
inline constexpr uint16_t kBoxEdges[] = {0, 1, 1, 2, 2, 3, 3, 0, 4, 5, 5, 6, 6, 7, 7, 4, 0, 4, 1, 5, 2, 6, 3, 7};

// Creates twelve colored lines in world space.
PrimitivesPtr CreateBoxLinePrimitives();
// Sets the lines to the edges of the box, in green.
void DrawBoxEdges(const AABB &box, render::IPrimitives &lines);

} // namespace kivo::world
