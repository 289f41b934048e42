#pragma once

#include "engine/render/pipeline/ICameraBase.h"
#include "engine/world/space/Transform.h"

namespace kivo::world {

// For geometry that faces the camera: the camera's position or, without perspective, its direction.
class Viewpoint {
public:
    Viewpoint() = default;
    explicit Viewpoint(const render::ICameraBase &camera)
        : Viewpoint(camera.IsOrtho() ? camera.GetWorldMatrix().GetRow(2) : camera.GetWorldMatrix().GetRow(3) * -1,
                    camera.IsOrtho() ? 0.f : 1.f) {}

    // The same viewpoint in the local space of `space`.
    Viewpoint From(const Transform &space) const {
        if (hasPosition_ == 0) return {Unscaled(InverseRotated(vector_, space.rotation), space.scale), 0};
        return {space.InverseTransformPoint(vector_ * -1) * -1, 1};
    }
    // A vector that points sideways on the screen, as seen from here, for a line through `point`. It is not normalized,
    // and is zero if the line is seen end-on. Hot path.
    math3d::Vector3 GetSide(const math3d::Vector3 &point, const math3d::Vector3 &direction) const {
        return (point * hasPosition_ + vector_).Cross(direction);
    }

private:
    Viewpoint(const math3d::Vector3 &vector, float hasPosition) : vector_(vector), hasPosition_(hasPosition) {}

    math3d::Vector3 vector_; // from the camera to the origin, or the viewing direction
    float hasPosition_ = 0;  // 1 for a position, 0 for a direction
};

} // namespace kivo::world
