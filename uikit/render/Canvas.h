#pragma once

#include "uikit/base/Geometry.h"

#include <optional>

namespace cocos2d {

// While nodes are visited for a render texture, and again while their commands run: the points that the texture shows.
// Culling and clipping then go by it and not by the window. Main thread only.
inline std::optional<Rect> g_offscreenCanvas;

} // namespace cocos2d
