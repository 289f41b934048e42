#pragma once

#include "uikit/hal/Renderer.h"

namespace cocos2d {

// Switches to another target without the current clips, and restores everything afterwards.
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
