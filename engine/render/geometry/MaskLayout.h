#pragma once

#include "engine/device/StreamAssignment.h"

#include <span>

namespace kivo::render {

// Where the parts of a vertex lie that a VertexMask names; in bytes.
struct MaskLayout {
    static constexpr uint32_t kAbsent = ~0u;

    explicit MaskLayout(uint32_t vertexMask = 0);

    uint32_t mask;
    uint32_t stride = 0;
    uint32_t position = kAbsent;
    uint32_t positionT = kAbsent;
    uint32_t normal = kAbsent;
    uint32_t color = kAbsent;
    uint32_t color1 = kAbsent;
    uint32_t texCoord = kAbsent; // of the first set
};

// The device's layout of such streams; their texture sets are counted through. Empty when a stream has nothing, two
// have the same part, or there are more sets than shaders take.
device::SharedAssignment MakeAssignment(std::span<const MaskLayout> streams);

} // namespace kivo::render
