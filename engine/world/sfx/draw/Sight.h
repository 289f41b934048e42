#pragma once

#include "engine/render/pipeline/ICameraBase.h"
#include "engine/world/space/Transform.h"

namespace kivo::world {

// From where all that faces the camera is seen: its place, or, without perspective, the direction in which it looks.
class Sight {
public:
    Sight() = default;
    explicit Sight(const render::ICameraBase &camera)
        : Sight(camera.IsOrtho() ? camera.GetWorldMatrix().GetRow(2) : camera.GetWorldMatrix().GetRow(3) * -1,
                camera.IsOrtho() ? 0.f : 1.f) {}

    // As it is from within a space that stands there.
    Sight From(const Transform &space) const {
        if (hasPlace_ == 0) return {Unscaled(TurnedBack(way_, space.rotation), space.scale), 0};
        return {space.InverseTransformPoint(way_ * -1) * -1, 1};
    }
    // To the left or right of a line through the point, as one sees it. As long as the line is seen, so that one which
    // is seen end-on has none; how long that is otherwise says nothing. Hot.
    math3d::Vector3 GetSide(const math3d::Vector3 &point, const math3d::Vector3 &direction) const {
        return (point * hasPlace_ + way_).Cross(direction);
    }

private:
    Sight(const math3d::Vector3 &way, float hasPlace) : way_(way), hasPlace_(hasPlace) {}

    math3d::Vector3 way_; // to the origin, or to any point
    float hasPlace_ = 0;  // 1, or 0 if it has only a direction
};

} // namespace kivo::world
