#pragma once

#include "engine/common/module/IBase.h"

#include <cstdint>

namespace kivo::device {

class StreamAssignment;

// Base class of swap chains and vertex formats, which the device creates itself.
class IResource : public foundation::Implements<IResource> {
public:
    static constexpr uint32_t kTypeId = 1042;
    static constexpr const char *kTypeName = "IResource";

protected:
    bool initialized_ = false; // whether the device object exists
};

// A vertex layout in the device's own format.
class IVertexFormat : public foundation::Implements<IVertexFormat, IResource> {
public:
    static constexpr uint32_t kTypeId = 1002;
    static constexpr const char *kTypeName = "IVertexFormat";

    // Call once. Returns false if it was called before, or if the device does not support the layout.
    virtual bool Initialize(const StreamAssignment &assignment) = 0;
    // Returns StreamAssignment::GetLayoutHash, or 0 if the device does not use the hash.
    virtual uint64_t GetLayoutHash() const = 0;

    uint32_t GetStreamCount() const { return streamCount_; }
    uint32_t GetVertexSize() const { return vertexSize_; }

protected:
    uint32_t streamCount_ = 0;
    uint32_t vertexSize_ = 0;
};

} // namespace kivo::device
