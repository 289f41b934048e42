#pragma once

#include "engine/device/KivoDevice.h"
#include "engine/render/ID3DDevice.h"

namespace kivo::render {

// Between the renderer's viewport and the device's, which knows only the edges of the scaled size.
inline device::Viewport ToEdges(const Viewport &viewport) {
    return {viewport.x,        viewport.y,       viewport.x + viewport.scaledWidth, viewport.y + viewport.scaledHeight,
            viewport.minDepth, viewport.maxDepth};
}

inline Viewport FromEdges(const device::Viewport &edges) {
    return {edges.left, edges.top, edges.right - edges.left, edges.bottom - edges.top, edges.minDepth, edges.maxDepth};
}

} // namespace kivo::render
