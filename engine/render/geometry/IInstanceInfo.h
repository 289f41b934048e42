#pragma once

#include "engine/render/geometry/IVertexFormat.h"

namespace kivo::render {

// What differs between the instances of one draw. Main thread.
//
// One that was asked for as frame-pooled is the renderer's, goes to the device by itself and is gone with the frame.
// Any other is its caller's, who commits it after writing and releases it.
class IInstanceInfo {
public:
    virtual void SetLayoutVariant(InstanceLayout variant) = 0;
    virtual InstanceLayout GetLayoutVariant() const = 0;

    // Room for `count` instances of `stride` bytes, for the caller to fill; so many are drawn from now on. `stream` is
    // kFirstInstanceStream or above. Null, and unchanged, from 4 MiB on.
    virtual void *AddStream(uint32_t stream, uint32_t stride, uint32_t count) = 0;
    // Draws only the first ones. False, and unchanged, for more than there is room for.
    virtual bool SetInstanceCount(uint32_t count) = 0;
    virtual uint32_t GetInstanceCount() const = 0;

    virtual void Commit() = 0;
    virtual void Release() = 0;
    // As new.
    virtual void Reset() = 0;

protected:
    ~IInstanceInfo() = default;
};

} // namespace kivo::render
