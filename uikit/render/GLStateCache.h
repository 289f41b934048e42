#pragma once

#include "uikit/render/BlendFunc.h"

// How drawing code sets the states that it shares. Nothing is cached here: the device drops what has not changed.

namespace cocos2d::GL {

// ONE, ZERO switches blending off; anything else switches it on.
void blendFunc(hal::BlendFactor source, hal::BlendFactor destination);
inline void blendFunc(const BlendFunc &blend) { blendFunc(blend.src, blend.dst); }
// Sends all of the kit's states again, after somebody else has drawn.
void invalidateStateCache();

// The render interface needs none of these.
inline void enableVertexAttribs(uint32_t) {}
inline void bindVAO(uint32_t) {}
inline void setProjectionMatrixDirty() {}

} // namespace cocos2d::GL
