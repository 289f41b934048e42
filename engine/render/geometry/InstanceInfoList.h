#pragma once

#include "engine/render/geometry/IInstanceInfo.h"

#include <vector>

namespace kivo::render {

class InstanceInfo;

// Creates instance data. The frame-pooled objects of one frame are reused in the next. Main thread.
class InstanceInfoList {
public:
    static InstanceInfoList &Instance();

    // IInstanceInfo explains the two kinds. Hot path if `framePooled`.
    IInstanceInfo *Acquire(bool framePooled);

    // Takes back the objects of the last frame.
    void BeginFrame();
    // Call before the device is destroyed. Also releases the blocks of InstanceStreamPool.
    void DestroyAll();
    size_t GetSize() const { return infos_.size(); }

private:
    InstanceInfoList();
    ~InstanceInfoList() = delete; // lives as long as the process

    std::vector<std::unique_ptr<InstanceInfo>> infos_;
    size_t used_ = 0; // in this frame
};

} // namespace kivo::render
