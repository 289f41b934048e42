#include "engine/rm/KVRenderTarget.h"

#include "engine/rm/KVResource.h"

namespace kivo::rm {

void KVRenderTarget::Commit() {
    for (const Surface &colour : colours_) colour->Commit();
    if (depth_) depth_->Commit();
    if (stencil_) stencil_->Commit();
}

} // namespace kivo::rm
