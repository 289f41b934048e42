#pragma once

#include "engine/common/module/IBase.h"

#include <cstdint>

namespace kivo::device {

class StreamAssignment;

// What the device makes for itself: swap chains and vertex formats.
class IResource : public foundation::Implements<IResource> {
public:
    static constexpr uint32_t kTypeId = 1042;
    static constexpr const char *kTypeName = "IResource";

protected:
    bool initialized_ = false; // the device's own object exists
};

// A vertex layout as the device wants it.
class IVertexFormat : public foundation::Implements<IVertexFormat, IResource> {
public:
    static constexpr uint32_t kTypeId = 1002;
    static constexpr const char *kTypeName = "IVertexFormat";

    // Once; false when it was done before or the device refuses the layout.
    virtual bool Initialize(const StreamAssignment &assignment) = 0;
    // StreamAssignment::GetLayoutHash, or 0 on a device that does not match by it.
    virtual uint64_t GetLayoutHash() const = 0;

    uint32_t GetStreamCount() const { return streamCount_; }
    uint32_t GetVertexSize() const { return vertexSize_; }

protected:
    uint32_t streamCount_ = 0;
    uint32_t vertexSize_ = 0;
};

} // namespace kivo::device
