#pragma once

#include "engine/world2d/draw/VertexPoolMgr.h"
#include "engine/world2d/tree/SpaceObject2D.h"

namespace kivo::world2d {

// Lines of one color around the node. The first shape permanently determines how many vertices there are, and whether
// they are a list or a strip. Later shapes only write as many vertices as fit. A shape with more than
// VertexPoolMgr::kMaxVertices logs an error and changes nothing.
class SpaceLines2D final : public SpaceObject2D {
public:
    explicit SpaceLines2D(const char *name) : SpaceObject2D(name, ObjectKind::Lines) {}

    void InitRectangle(float width, float height);
    void InitGrid(float cellWidth, float cellHeight, uint32_t columns, uint32_t rows);
    // Starts at the x axis.
    void InitArc(float radius, float degrees, uint32_t segments);
    void InitCircle(float radius, uint32_t segments) { InitArc(radius, 360, segments); }
    // Returns false if there is no such vertex.
    bool SetVertex(uint32_t index, const math3d::Vector3 &position);
    std::span<const math3d::Vector3> GetVertices() const { return vertices_; }

    void Render(RenderQueue2D &queue) override;

private:
    bool AllocateVertices(device::PrimitiveType type, uint64_t lineCount);

    std::vector<math3d::Vector3> vertices_;
    std::optional<PoolBlock> block_; // points to the vertices
    bool hasChanged_ = false;
};

} // namespace kivo::world2d
