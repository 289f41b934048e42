#pragma once

#include "engine/math3d/Rect.h"
#include "engine/math3d/Vector.h"

#include <cstdint>

namespace kivo::world {

// Maps a picture onto a ribbon. Hot path.
class RibbonUv {
public:
    // Without rotation, the ribbon runs from the left to the right of the frame. Values other than 1 to 3 mean no
    // rotation.
    RibbonUv(const math3d::Rect &frame, uint32_t quarterTurns) {
        const math3d::Vector2 right = {frame.right - frame.left, 0}, down = {0, frame.bottom - frame.top};
        switch (quarterTurns) {
        case 1:
            origin_ = {frame.left, frame.bottom}, along_ = -down, across_ = right;
            break;
        case 2:
            origin_ = {frame.right, frame.bottom}, along_ = -right, across_ = -down;
            break;
        case 3:
            origin_ = {frame.right, frame.top}, along_ = down, across_ = -right;
            break;
        default:
            origin_ = {frame.left, frame.top}, along_ = right, across_ = down;
        }
    }

    void FlipAlong() { origin_ = origin_ + along_, along_ = -along_; }
    void FlipAcross() { origin_ = origin_ + across_, across_ = -across_; }

    // Texture coordinates on the first edge of the ribbon, and the offset from there to the other edge.
    math3d::Vector2 At(float along) const { return origin_ + along_ * along; }
    const math3d::Vector2 &GetAcross() const { return across_; }

private:
    math3d::Vector2 origin_, along_, across_;
};

} // namespace kivo::world
