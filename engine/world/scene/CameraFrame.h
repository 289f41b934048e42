#pragma once

#include "engine/math3d/Matrix.h"

namespace kivo::world {

class SpaceNode;

// Where the camera stands and looks in one frame, and what billboards make of that.
class CameraFrame {
public:
    explicit CameraFrame(const math3d::Matrix &cameraWorld);

    const math3d::Vector3 &GetPosition() const { return position_; }
    const math3d::Vector3 &GetForward() const { return forward_; }
    // Turns the node as its billboard type asks.
    void TurnBillboard(SpaceNode &node) const;

private:
    math3d::Vector3 position_, forward_, up_;
    math3d::Matrix3 parallel_, upright_; // the same for all nodes of those types
};

} // namespace kivo::world
