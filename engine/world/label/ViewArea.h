#pragma once

#include "engine/math3d/Vector.h"
#include "engine/render/ID3DDevice.h"

#include <optional>

namespace kivo::world {

// The area in which the current render step shows a scene. `viewport` is the one that the scene is drawn with, or null.
// Empty if there is no render target.
std::optional<render::Viewport> FindViewArea(const render::Viewport *viewport);

// Rounds a position to the whole pixel that labels and panels use. Does not change between two pixels at .5, because
// that is the center of a window with an odd size. A character that the camera follows is there, and its label would
// jitter.
math3d::Vector2 FindAnchorPixel(const math3d::Vector2 &position);

} // namespace kivo::world
