#pragma once

#include "uikit/base/Geometry.h"
#include "uikit/hal/Renderer.h"

namespace cocos2d {

// Clips everything that is drawn between begin() and end() to a rectangle, in addition to the current clip. Call both
// while the render queue runs, not during the visit. Each clipping node has one.
class ScissorClip {
public:
    // In points of the window.
    void begin(const Rect &rect);
    // Restores the scissor test and the rectangle.
    void end();

private:
    bool _outerTest = false;
    hal::PixelRect _outerPixels;
    Rect _outerPoints;
};

} // namespace cocos2d
