#pragma once

#include "engine/render/ID3DDevice.h"

#include <optional>

namespace kivo::world {

// Where the current render step shows a scene that is drawn with this viewport, or with none. Nothing without a target.
std::optional<render::Viewport> FindViewArea(const render::Viewport *viewport);

} // namespace kivo::world
