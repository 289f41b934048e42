#pragma once

#include "engine/render/geometry/IVertexFormat.h"

namespace kivo::render {

// Data that differs between the instances of one draw. Main thread.
//
// A frame-pooled object belongs to the renderer, which uploads it automatically. It is valid only in the current frame.
// Any other object belongs to the caller, who calls Commit after writing, and Release at the end.
class IInstanceInfo {
public:
    virtual void SetLayoutVariant(InstanceLayout variant) = 0;
    virtual InstanceLayout GetLayoutVariant() const = 0;

    // Adds a stream of `count` instances of `stride` bytes each, and returns its memory for the caller to fill.
    // `stream` must be at least kFirstInstanceStream. The instance count becomes that of the shortest stream. Returns
    // null and changes nothing if the stream takes 4 MiB or more.
    virtual void *AddStream(uint32_t stream, uint32_t stride, uint32_t count) = 0;
    // Draws only the first `count` instances. Returns false and changes nothing if a stream has fewer.
    virtual bool SetInstanceCount(uint32_t count) = 0;
    virtual uint32_t GetInstanceCount() const = 0;

    virtual void Commit() = 0;
    virtual void Release() = 0;
    // Restores the state of a new object.
    virtual void Reset() = 0;

protected:
    ~IInstanceInfo() = default;
};

} // namespace kivo::render
