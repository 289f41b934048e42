/*
 * Creates batches of primitives whose smart pointer gives them back to the renderer. DrawBoxEdges
 * fills a batch from CreateBoxLinePrimitives with the edges of a box, but leaves rendering it to
 * the caller.
 */
#include "engine/world/shapes/OwnPrimitives.h"

#include "engine/math3d/AABB.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/ITechnique.h"

namespace kivo::world {

using namespace render;
using common::g_interfaces;

namespace {
// Two entries for each edge: 24 entries make 12 edges.
constexpr int32_t kEdgeCount = std::size(kBoxEdges) / 2;
}

void PrimitivesReleaser::operator()(IPrimitives *primitives) const {
    g_interfaces.renderer->ReleasePrimitives(primitives);
}

PrimitivesPtr CreatePrimitives(PrimitiveKind kind, uint32_t format) {
    PrimitivesPtr primitives(g_interfaces.renderer->CreatePrimitives(kind, format));
    if (primitives) primitives->SetWorldMatrix(math3d::kIdentity);
    return primitives;
}

PrimitivesPtr CreateBoxLinePrimitives() {
    PrimitivesPtr lines = CreatePrimitives(PrimitiveKind::LineList, MaskPosition | MaskColor);
    if (!lines || !lines->Create(kEdgeCount, 2 * kEdgeCount)) return nullptr;
    lines->SetTechnique(g_interfaces.renderer->GetSimpleTechnique(SimplePosition::World, SimpleColor::Vertex).get());
    return lines;
}

void DrawBoxEdges(const AABB &box, IPrimitives &lines) {
    // Picks the maximum of the box where the unit corner is positive, else the minimum. For end 3,
    // corner 2 is (-1, -1, 1), which gives (min.x, min.y, max.z).
    const auto corner = [&](int32_t end) {
        const auto [x, y, z] = kBoxCorners[kBoxEdges[end]];
        return math3d::Vector3{(x > 0 ? box.max : box.min).x, (y > 0 ? box.max : box.min).y,
                               (z > 0 ? box.max : box.min).z};
    };
    for (int32_t edge = 0; edge < kEdgeCount; ++edge)
        lines.SetLine(edge, corner(2 * edge), corner(2 * edge + 1), 0xFF00FF00);
    lines.UnlockStreamVertices(0);
}

} // namespace kivo::world
