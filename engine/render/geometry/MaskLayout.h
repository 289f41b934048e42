#pragma once

#include "engine/device/StreamAssignment.h"

#include <span>

namespace kivo::render {

// Offsets of the vertex parts in a VertexMask, in bytes.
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

// Returns the device's layout for these streams. Texture coordinate sets are numbered across all streams. Empty if a
// stream has no parts, if two streams have the same part, or if there are more sets than shaders support.
device::SharedAssignment MakeAssignment(std::span<const MaskLayout> streams);

} // namespace kivo::render
