#pragma once

#include "engine/render/ID3DDevice.h"

#include <atomic>

namespace kivo::render {

enum class DebugMode : int32_t;

// Settings that all parts of the renderer may read. Only the renderer writes them, on the main thread.
struct RenderSwitches {
    bool oneLight = false;          // render/OneLightOptimize: the first light is always the main light
    bool dynamicBatching = false;   // render/DynamicDPBatching
    bool dynamicResolution = false; // render/DynamicResolutionRendering
    Viewport viewport;              // the window
    // These two are also read on the loader thread.
    std::atomic<DebugMode> debugMode{};
    std::atomic<bool> staticLightDebug = false;
};

inline RenderSwitches g_renderSwitches;

} // namespace kivo::render
