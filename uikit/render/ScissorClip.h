#pragma once

#include "uikit/base/Geometry.h"
#include "uikit/hal/Renderer.h"

namespace cocos2d {

// Cuts what is drawn between `begin` and `end` to a rectangle, within whatever cut holds already. Both run while the
// render queue does, not during the visit. A node that clips has one.
class ScissorClip {
public:
    // In points of the window.
    void begin(const Rect &rect);
    // Test and rectangle are as they were before.
    void end();

private:
    bool _outerTest = false;
    hal::PixelRect _outerPixels;
    Rect _outerPoints;
};

} // namespace cocos2d
