#pragma once

#include "uikit/hal/Renderer.h"

namespace cocos2d {

// Goes to another target, free of the clips that hold, and back to all as it was.
class TargetSwitch {
public:
    void enter(const std::shared_ptr<hal::OffscreenRenderTarget> &target);
    void leave();

private:
    std::shared_ptr<hal::OffscreenRenderTarget> _outer;
    hal::PixelRect _scissor;
    bool _scissorTest = false, _stencilTest = false;
};

} // namespace cocos2d
