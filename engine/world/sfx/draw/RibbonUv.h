#pragma once

#include "engine/math3d/Rect.h"
#include "engine/math3d/Vector.h"

#include <cstdint>

namespace kivo::world {

// How a picture lies on a ribbon. Hot.
class RibbonUv {
public:
    // Unturned, the ribbon runs from the frame's left to its right. Turns other than 1 to 3 count as none.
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

    // On the ribbon's first side, and the way from there to the other.
    math3d::Vector2 At(float along) const { return origin_ + along_ * along; }
    const math3d::Vector2 &GetAcross() const { return across_; }

private:
    math3d::Vector2 origin_, along_, across_;
};

} // namespace kivo::world
