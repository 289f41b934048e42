#pragma once

#include "engine/render/effect/IStatesCache.h"
#include "engine/render/pipeline/RenderMethodEffect.h"

namespace kivo::render {

// Render states that several extended techniques use.

// For drawing objects once more over their own pixels, when vertex code or sample count may differ. Tests depth with a
// small tolerance, and does not write it.
PassStates GetOverlayStates();
// Uses `face` for front and back faces.
const fx::States *GetStencilStates(StencilDesc::Face face);
// Clears these bits of the stencil buffer where the geometry covers pixels with bit 1, and draws nothing.
PassStates GetClearMarkStates(uint8_t bits);
const fx::States *GetNoColorStates();
const fx::States *GetBothFacesStates();

} // namespace kivo::render
