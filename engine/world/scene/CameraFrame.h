#pragma once

#include "engine/math3d/Matrix.h"

namespace kivo::world {

class SpaceNode;

// Position and direction of the camera in one frame, and the resulting rotations of billboards.
class CameraFrame {
public:
    explicit CameraFrame(const math3d::Matrix &cameraWorld);

    const math3d::Vector3 &GetPosition() const { return position_; }
    const math3d::Vector3 &GetForward() const { return forward_; }
    // Turns the node according to its billboard type.
    void TurnBillboard(SpaceNode &node) const;

private:
    math3d::Vector3 position_, forward_, up_;
    math3d::Matrix3 parallel_, upright_; // shared by all nodes of these types
};

} // namespace kivo::world
