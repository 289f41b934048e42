#pragma once

#include "engine/math3d/Vector.h"
#include "engine/render/ID3DDevice.h"

#include <optional>

namespace kivo::world {

// Where the current render step shows a scene that is drawn with this viewport, or with none. Nothing without a target.
std::optional<render::Viewport> FindViewArea(const render::Viewport *viewport);

// The whole pixel that labels and panels at this place go by. It does not turn at a half: there, in the middle of a
// window with an odd size, stands whoever the camera follows, and what is over his head would tremble.
math3d::Vector2 FindAnchorPixel(const math3d::Vector2 &place);

} // namespace kivo::world
