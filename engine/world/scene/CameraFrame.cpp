/*
 * Takes the camera's axes from the rows of its world matrix and turns billboards to match. The
 * constructor prepares the two rotations that do not depend on a node's position; for the facing
 * types, TurnBillboard computes one from the direction between camera and node.
 */
#include "engine/world/scene/CameraFrame.h"

#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

using math3d::Vector3;

namespace {

constexpr Vector3 kWorldUp = {0, 1, 0};

} // namespace

CameraFrame::CameraFrame(const math3d::Matrix &cameraWorld)
    : position_(cameraWorld.GetRow(3)), forward_(cameraWorld.GetRow(2).Normalized()),
      up_(cameraWorld.GetRow(1).Normalized()) {
    parallel_.MakeOrient(forward_, up_);
    // If the camera looks straight down or up, its up vector contains the heading.
    Vector3 heading = {forward_.x, 0, forward_.z};
    // Forward (0, -1, 0) gives up_, and (0, 1, 0) gives -up_.
    if (heading.IsZero()) heading = up_ * -forward_.y;
    upright_.MakeOrient(heading, kWorldUp);
}

void CameraFrame::TurnBillboard(SpaceNode &node) const {
    const auto lookAway = [&](const Vector3 &up) {
        const Vector3 away = node.GetWorldPosition() - position_;
        math3d::Matrix3 rotation;
        // A node exactly at the camera's position gives no direction to look along.
        rotation.MakeOrient(away.IsZero() ? forward_ : away, up);
        node.SetWorldRotation(rotation);
    };
    switch (node.GetBillboardType()) {
    case BillboardType::Standard:
    case BillboardType::Screen:
        return node.SetWorldRotation(parallel_);
    case BillboardType::Up:
        return node.SetWorldRotation(upright_);
    case BillboardType::FacingUpright:
        return lookAway(kWorldUp);
    case BillboardType::Facing:
        return lookAway(up_);
    default:
        return;
    }
}

} // namespace kivo::world
