#include "engine/world2d/objects/Image2D.h"

#include "engine/common/Truncate.h"
#include "engine/utils/profiling/IMemMonitor.h"

namespace kivo::world2d {

Image2D::Image2D(render::ITexture &texture, const math3d::Rect &uv, const char *name)
    : ImageQuad2D(name, ObjectKind::Image) {
    SetTexture(texture);
    SetTexUV(uv);
    const auto [width, height] = texture.GetSize();
    SetSize({common::Truncate<int32_t>((uv.right - uv.left) * float(width)),
             common::Truncate<int32_t>((uv.bottom - uv.top) * float(height))});
}

Image2D::~Image2D() {
    const utils::ScopedMemMonitor monitor("Clear World2d Image \"%s\"", GetNameOrBlank());
    ReleaseResources();
}

} // namespace kivo::world2d
