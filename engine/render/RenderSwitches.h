#pragma once

#include "engine/render/ID3DDevice.h"

namespace kivo::render {

// What the renderer keeps for all of its parts to read. Only the renderer writes it, on the main thread.
struct RenderSwitches {
    bool oneLight = false;          // render/OneLightOptimize: the first light is always the main light
    bool dynamicBatching = false;   // render/DynamicDPBatching
    bool dynamicResolution = false; // render/DynamicResolutionRendering
    Viewport viewport;              // the window, with the scale of dynamic resolution
};

inline RenderSwitches g_renderSwitches;

} // namespace kivo::render
