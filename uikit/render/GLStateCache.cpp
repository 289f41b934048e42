/*
 * Writes blend settings into the render states of the current renderer and sends them, one group
 * or all four, to the device.
 */
#include "uikit/render/GLStateCache.h"

#include "uikit/hal/Renderer.h"

namespace cocos2d::GL {

void blendFunc(hal::BlendFactor source, hal::BlendFactor destination) {
    hal::RenderStates &states = *hal::g_currentRenderer->getRenderStates();
    states.blend.enabled = BlendFunc{source, destination} != BlendFunc::DISABLE;
    // While blending is off, the stored factors keep their previous values.
    if (states.blend.enabled) {
        states.blend.srcFactor = source;
        states.blend.dstFactor = destination;
    }
    states.setBlendState(nullptr);
}

void invalidateStateCache() {
    hal::RenderStates &states = *hal::g_currentRenderer->getRenderStates();
    states.setBlendState(nullptr);
    states.setDepthState(nullptr);
    states.setRasterState(nullptr);
    states.setStencilState(nullptr);
}

} // namespace cocos2d::GL
