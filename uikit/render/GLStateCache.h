#pragma once

#include "uikit/render/BlendFunc.h"

// Sets the render states that all drawing code shares. Nothing is cached here, because the device ignores states that
// have not changed.

namespace cocos2d::GL {

// ONE and ZERO turn blending off. Anything else turns it on.
void blendFunc(hal::BlendFactor source, hal::BlendFactor destination);
inline void blendFunc(const BlendFunc &blend) { blendFunc(blend.src, blend.dst); }
// Sends all states of the UI again, after other code has drawn.
void invalidateStateCache();

// The render interface needs none of these.
inline void enableVertexAttribs(uint32_t) {}
inline void bindVAO(uint32_t) {}
inline void setProjectionMatrixDirty() {}

} // namespace cocos2d::GL
