/*
 * Turns rectangles, grids and arcs into line vertices and queues them for drawing. A shape first
 * gets its room from AllocateVertices, then writes its points through SetVertex, which drops an
 * index past the end and marks the block as changed. Render uploads the vertices after such a
 * change, and otherwise draws what was uploaded before.
 */
#include "engine/world2d/objects/SpaceLines2D.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/DrawParam.h"
#include "engine/math3d/Angles.h"
#include "engine/world2d/draw/RenderQueue2D.h"

#include <cmath>

namespace kivo::world2d {

using device::PrimitiveType;

// Returns false if the shape must not be written.
bool SpaceLines2D::AllocateVertices(PrimitiveType type, uint64_t lineCount) {
    // A strip shares points between its lines, so the 4 lines of a rectangle take 5 vertices,
    // where a list would take 8. Counting in 64 bits keeps a huge shape from wrapping around to a
    // number below the limit.
    const uint64_t vertexCount = type == PrimitiveType::LineList ? 2 * lineCount : lineCount + 1;
    if (vertexCount > VertexPoolMgr::kMaxVertices) {
        common::LogError("spacelines %s cannot have more than %u vertices", GetNameOrBlank(),
                         VertexPoolMgr::kMaxVertices);
        return false;
    }
    // The block refers to the storage of vertices_, so the vector must not be resized once the
    // block exists.
    if (!block_ && lineCount > 0) {
        vertices_.resize(vertexCount);
        block_.emplace(type, vertices_, uint32_t(lineCount));
    }
    return lineCount > 0;
}

bool SpaceLines2D::SetVertex(uint32_t index, const math3d::Vector3 &position) {
    if (index >= vertices_.size()) return false;
    vertices_[index] = position;
    return hasChanged_ = true;
}

void SpaceLines2D::InitRectangle(float width, float height) {
    AllocateVertices(PrimitiveType::LineStrip, 4);
    const float x = width / 2, y = height / 2;
    uint32_t next = 0;
    for (const math3d::Vector3 &corner : {math3d::Vector3{x, y}, {-x, y}, {-x, -y}, {x, -y}, {x, y}})
        SetVertex(next++, corner);
}

void SpaceLines2D::InitGrid(float cellWidth, float cellHeight, uint32_t columns, uint32_t rows) {
    // Each direction has one line more than it has cells: 3 columns and 2 rows give 4 + 3 = 7
    // lines.
    if (!AllocateVertices(PrimitiveType::LineList, uint64_t(columns) + rows + 2)) return;
    const float right = float(columns) * cellWidth / 2, bottom = float(rows) * cellHeight / 2;
    uint32_t next = 0;
    for (uint32_t column = 0; column <= columns; ++column)
        for (float y : {-bottom, bottom}) SetVertex(next++, {float(column) * cellWidth - right, y});
    for (uint32_t row = 0; row <= rows; ++row)
        for (float x : {-right, right}) SetVertex(next++, {x, float(row) * cellHeight - bottom});
}

void SpaceLines2D::InitArc(float radius, float degrees, uint32_t segments) {
    // Also keeps 0 segments from reaching the division below.
    if (!AllocateVertices(PrimitiveType::LineStrip, segments)) return;
    const float step = degrees * math3d::kPi / 180 / float(segments);
    for (uint32_t i = 0; i <= segments; ++i)
        SetVertex(i, {radius * std::cos(float(i) * step), radius * std::sin(float(i) * step)});
}

void SpaceLines2D::Render(RenderQueue2D &queue) {
    if (!block_) return;
    if (std::exchange(hasChanged_, false)) block_->Upload();
    queue.DrawBlock(*block_, GetColor(), GetNode()->GetWorldMatrix());
}

} // namespace kivo::world2d
