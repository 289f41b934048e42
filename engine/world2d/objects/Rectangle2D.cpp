#include "engine/world2d/objects/Rectangle2D.h"

#include "engine/device/DrawParam.h"
#include "engine/world2d/draw/RenderQueue2D.h"

namespace kivo::world2d {

static constexpr uint16_t kIndices[] = {0, 1, 2, 0, 2, 3};

static std::array<math3d::Vector3, 4> MakeCorners(float x, float y) { return {{{-x, -y}, {-x, y}, {x, y}, {x, -y}}}; }

Rectangle2D::Rectangle2D(const char *name)
    : SpaceObject2D(name, ObjectKind::Rectangle), corners_(MakeCorners(1, 1)),
      block_(device::PrimitiveType::TriangleList, corners_, 2, kIndices) {}

void Rectangle2D::SetSize(const math3d::Vector2 &size) {
    size_ = size;
    corners_ = MakeCorners(size.x / 2, size.y / 2);
    block_.Upload();
}

void Rectangle2D::Render(RenderQueue2D &queue) { queue.DrawBlock(block_, GetColor(), GetNode()->GetWorldMatrix()); }

} // namespace kivo::world2d
