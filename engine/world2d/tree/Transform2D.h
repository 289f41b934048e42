#pragma once

#include "engine/math3d/Quaternion.h"

namespace kivo::world2d {

// Scale first, then rotation, then position.
struct Transform2D {
    math3d::Vector3 position;
    math3d::Quaternion rotation;
    math3d::Vector3 scale{1, 1, 1};
    float shear = 0; // how far x leans for each unit of y

    math3d::Matrix ToMatrix() const;
};

// From x towards y, which is clockwise on the screen.
inline math3d::Quaternion TurnAboutZ(float angle) { return math3d::Quaternion().SetAxisAngle({0, 0, 1}, angle); }

} // namespace kivo::world2d
