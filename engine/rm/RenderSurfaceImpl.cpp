/*
 * Sizes a surface as one image's bytes times its sample count.
 */
#include "engine/rm/RenderSurfaceImpl.h"

namespace kivo::rm {

uint32_t RenderSurfaceImpl::GetSize() const {
    return GetPixelFormat().GetDataSize(GetWidth(), GetHeight(), 0) * GetSampleCount();
}

} // namespace kivo::rm
