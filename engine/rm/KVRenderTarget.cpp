/*
 * Commits the surfaces of a target; depth and stencil may be null, colors may not.
 */
#include "engine/rm/KVRenderTarget.h"

#include "engine/rm/KVResource.h"

namespace kivo::rm {

void KVRenderTarget::Commit() {
    for (const Surface &color : colors_) color->Commit();
    if (depth_) depth_->Commit();
    if (stencil_) stencil_->Commit();
}

} // namespace kivo::rm
