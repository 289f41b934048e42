/*
 * Finds the rectangle a scene is drawn to, and snaps positions to whole pixels.
 */
#include "engine/world/label/ViewArea.h"

#include "engine/render/IRenderer.h"

#include <cmath>

namespace kivo::world {

std::optional<render::Viewport> FindViewArea(const render::Viewport *viewport) {
    const render::IRenderTarget *target = common::g_interfaces.renderer->GetCurrentStepTarget();
    if (!target) return std::nullopt;
    const render::Viewport &area = viewport ? *viewport : target->GetViewport();
    // An area without width or height falls back to the whole target.
    if (area.width > 0 && area.height > 0) return area;
    return render::Viewport{0, 0, target->GetSize().width, target->GetSize().height};
}

// Steps up at .4: 7.3 gives 7, and 7.5 gives 8.
math3d::Vector2 FindAnchorPixel(const math3d::Vector2 &position) {
    return {std::floor(position.x + 0.6f), std::floor(position.y + 0.6f)};
}

} // namespace kivo::world
