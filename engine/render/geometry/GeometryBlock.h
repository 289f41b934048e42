#pragma once

#include "engine/device/StreamAssignment.h"
#include "engine/render/geometry/BlockArranger.h"

namespace kivo::render {

// One piece of geometry in a pool, without its position in the buffers. The arrays belong to the caller.
struct GeometryBlock {
    static constexpr uint8_t kAllStreams = 0xff;

    bool alive = false;
    bool hasVertices = false;  // at least one vertex array has been set
    bool indicesDirty = false; // to be written by the next commit
    uint8_t dirtyStreams = 0;  // the same for the vertices, one bit per stream
    uint8_t parts = 0;         // BlockParts that its user has placed
    uint32_t vertexCount = 0;
    uint32_t primitiveCount = 0;
    uint32_t indexStart = 0; // where its indices were last written
    uint32_t indexBase = 0;
    const uint16_t *indices = nullptr;
    std::array<const void *, device::kStreamCount> streams{};
    std::vector<const void *> elements; // one array per element of the layout; empty until one is set
    ClusterKey key;

    // Fills elements without an array with zeros, so that no data of an earlier block remains.
    void WriteStream(const device::StreamAssignment &layout, uint32_t stream, std::byte *out) const;
    void WriteIndices(uint32_t count, uint32_t vertexStart, uint16_t *out) const;
};

} // namespace kivo::render
