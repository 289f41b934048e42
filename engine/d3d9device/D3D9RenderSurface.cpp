/*
 * Creates a Direct3D surface to draw into, or takes the surface of a texture level, and holds it
 * in native_. DoRelease has to run before the destructor, which logs a surface that is still held.
 */
#include "engine/d3d9device/D3D9RenderSurface.h"

#include "engine/common/log/LogPrint.h"
#include "engine/d3d9device/D3D9Texture.h"

namespace kivo::device {

using namespace d3d;
using common::LogError;

D3D9RenderSurface::~D3D9RenderSurface() {
    if (native_) LogError("D3D9RenderSurface leaked!");
}

bool D3D9RenderSurface::DoInitialize(rm::ResourceUsage, const rm::RenderSurfaceDesc &desc) {
    // Both 0 and 1 samples mean no multisampling, while 4 is passed on as 4.
    const D3DSURFACE_DESC own{desc.width, desc.height, ToD3D(desc.format),
                              desc.samples > 1 ? desc.samples : D3DMULTISAMPLE_NONE};
    if (!own.Format) {
        LogError("Unsupport dx9 render surface format %s", desc.format.ToString().c_str());
        return false;
    }
    if (desc.format.IsCompressed()) {
        LogError("Can't init RenderSurface with compress texture format.");
        return false;
    }
    return Check(IsDepthOrStencil(desc.format) ? device_.CreateDepthStencilSurface(own, &native_)
                                               : device_.CreateRenderTarget(own, &native_));
}

bool D3D9RenderSurface::DoInitialize(const D3D9Texture &texture, uint32_t level, uint32_t face) {
    desc_ = {texture.GetWidth(), texture.GetHeight(), texture.GetPixelFormat()};
    // native_ stays null for a texture without surfaces, and the result is then false, although
    // desc_ is already set.
    if (texture.HasSurfaces())
        native_ = texture.GetSurface(level, face);
    else
        LogError("[D3D9RenderSurface::DoInitialize]TextureType %d don't support initialize as render surface!",
                 int(texture.GetTextureType()));
    return native_ != nullptr;
}

} // namespace kivo::device
