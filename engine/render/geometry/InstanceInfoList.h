#pragma once

#include "engine/render/geometry/IInstanceInfo.h"

#include <vector>

namespace kivo::render {

class InstanceInfo;

// Hands out instance data, and uses the objects of one frame again in the next. Main thread.
class InstanceInfoList {
public:
    static InstanceInfoList &Instance();

    // See IInstanceInfo for the two kinds. Hot when frame-pooled.
    IInstanceInfo *Acquire(bool framePooled);

    // Takes the last frame's objects back.
    void BeginFrame();
    // Before the device goes; takes the stream pool's blocks with it.
    void DestroyAll();
    size_t GetSize() const { return infos_.size(); }

private:
    InstanceInfoList();
    ~InstanceInfoList() = delete; // lives as long as the process

    std::vector<std::unique_ptr<InstanceInfo>> infos_;
    size_t used_ = 0; // in this frame
};

} // namespace kivo::render
