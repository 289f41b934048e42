#pragma once

#include "engine/render/effect/IStatesCache.h"
#include "engine/render/pipeline/RenderMethodEffect.h"

namespace kivo::render {

// The states that several extended techniques have in common.

// Over pixels that the scene has drawn already, with other vertex code or other samples: tests depth with a little
// room, and writes none.
PassStates GetOverlayStates();
// Front and back alike.
const fx::States *GetStencilStates(StencilDesc::Face face);
// Only takes these bits out of the stencil buffer, wherever a geometry lies and bit 1 is set.
PassStates GetUnmarkStates(uint8_t bits);
const fx::States *GetNoColorStates();
const fx::States *GetBothFacesStates();

} // namespace kivo::render
