#include "engine/world2d/objects/Image2D.h"

#include "engine/common/Truncate.h"
#include "engine/common/memory/Pooled.h"
#include "engine/utils/profiling/IMemMonitor.h"

namespace kivo::world2d {

void *Image2D::operator new(size_t) { return common::PoolAllocator<Image2D>().allocate(1); }
void Image2D::operator delete(void *slot) {
    common::PoolAllocator<Image2D>().deallocate(static_cast<Image2D *>(slot), 1);
}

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
