/*
 * Collects the native surfaces of a render target, so that they can be bound together.
 */
#include "engine/d3d9device/D3D9RenderTarget.h"

#include "engine/common/log/LogPrint.h"
#include "engine/d3d9device/D3D9RenderSurface.h"

#include <algorithm>

namespace kivo::device {

bool D3D9RenderTarget::Initialize(std::span<rm::RenderSurfaceImpl *const> colors, rm::RenderSurfaceImpl *depth,
                                  rm::RenderSurfaceImpl *stencil) {
    auto native = [](rm::RenderSurfaceImpl *surface) {
        return surface ? static_cast<D3D9RenderSurface *>(surface)->GetNative() : nullptr;
    };
    // Cuts the list to the number of slots. If there are fewer surfaces than slots, the remaining
    // slots are not touched.
    std::ranges::transform(colors.first(std::min(colors.size(), surfaces_.colors.size())), surfaces_.colors.begin(),
                           native);
    surfaces_.depthStencil = native(depth);
    // Only logged: the result is still true.
    if (stencil) common::LogError("DX9 don't support create separate stencil surface");
    return true;
}

} // namespace kivo::device
