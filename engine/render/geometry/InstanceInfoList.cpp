/*
 * Hands out instance data: either objects that the caller owns, or frame-pooled ones from a list,
 * of which the first `used_` are taken in this frame.
 */
#include "engine/render/geometry/InstanceInfoList.h"

#include "engine/render/geometry/InstanceInfo.h"

namespace kivo::render {

InstanceInfoList::InstanceInfoList() = default;

InstanceInfoList &InstanceInfoList::Instance() {
    static InstanceInfoList &list = *new InstanceInfoList;
    return list;
}

IInstanceInfo *InstanceInfoList::Acquire(bool framePooled) {
    if (!framePooled) return new InstanceInfo(false);
    if (used_ == infos_.size()) infos_.push_back(std::make_unique<InstanceInfo>(true));
    return infos_[used_++].get();
}

void InstanceInfoList::BeginFrame() {
    // Reset them now, or they would keep blocks alive that the stream pool drops.
    for (size_t i = 0; i < used_; ++i) infos_[i]->Reset();
    // With 100 objects and 40 used, 80 < 100 cuts the list to 40; with 50 used it stays.
    if (2 * used_ < infos_.size()) infos_.resize(used_);
    used_ = 0;
}

void InstanceInfoList::DestroyAll() {
    infos_.clear();
    used_ = 0;
    InstanceStreamPool::Instance().ReleaseAll();
}

} // namespace kivo::render
