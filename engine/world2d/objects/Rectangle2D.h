#pragma once

#include "engine/world2d/draw/VertexPoolMgr.h"
#include "engine/world2d/tree/SpaceObject2D.h"

#include <array>

namespace kivo::world2d {

// A rectangle that is filled with the object's color and centered on its node. Before SetSize it is 2 by 2, but GetSize
// returns 0 by 0.
class Rectangle2D final : public SpaceObject2D {
public:
    explicit Rectangle2D(const char *name);

    void SetSize(const math3d::Vector2 &size);
    const math3d::Vector2 &GetSize() const { return size_; }

    void Render(RenderQueue2D &queue) override;

private:
    math3d::Vector2 size_;
    std::array<math3d::Vector3, 4> corners_;
    PoolBlock block_; // points to the corners
};

} // namespace kivo::world2d
