/*
 * Saves the current target, the scissor and the stencil switch in enter() and puts them back in
 * leave(), so that clips meant for the outer target do not cut the drawing in the new one; the
 * calls must come in pairs.
 */
#include "uikit/render/TargetSwitch.h"

#include "uikit/base/Director.h"
#include "uikit/render/GLStateCache.h"

namespace cocos2d {

void TargetSwitch::enter(const std::shared_ptr<hal::OffscreenRenderTarget> &target) {
    hal::Renderer &renderer = *hal::g_currentRenderer;
    hal::RenderStates &states = *renderer.getRenderStates();
    _outer = renderer.getOffscreenRenderTarget();
    _scissor = renderer.getScissor();
    _scissorTest = std::exchange(states.raster.scissorTest, false);
    _stencilTest = std::exchange(states.stencil.enabled, false);
    renderer.setOffscreenRenderTarget(target);
    GL::invalidateStateCache();
}

void TargetSwitch::leave() {
    hal::Renderer &renderer = *hal::g_currentRenderer;
    hal::RenderStates &states = *renderer.getRenderStates();
    renderer.setOffscreenRenderTarget(_outer);
    // A null outer target means the window, whose viewport is set again. The exchange also drops
    // the reference.
    if (!std::exchange(_outer, nullptr)) Director::getInstance()->setViewport();
    renderer.setScissor(_scissor.x, _scissor.y, _scissor.width, _scissor.height);
    states.raster.scissorTest = _scissorTest;
    states.stencil.enabled = _stencilTest;
    GL::invalidateStateCache();
}

} // namespace cocos2d
