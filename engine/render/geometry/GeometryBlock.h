#pragma once

#include "engine/device/StreamAssignment.h"
#include "engine/render/geometry/BlockArranger.h"

namespace kivo::render {

// What a pool knows of one piece of geometry, apart from its places. The arrays are the caller's.
struct GeometryBlock {
    static constexpr uint8_t kAllStreams = 0xff;

    bool alive = false;
    bool hasVertices = false;  // some array has been given
    bool indicesDirty = false; // to be written by the next commit
    uint8_t dirtyStreams = 0;  // the same, a bit for each
    uint8_t parts = 0;         // BlockParts that its user has placed
    uint32_t vertexCount = 0;
    uint32_t primitiveCount = 0;
    uint32_t indexStart = 0; // where its indices were last written
    uint32_t indexBase = 0;
    const uint16_t *indices = nullptr;
    std::array<const void *, device::kStreamCount> streams{};
    std::vector<const void *> elements; // as in the layout; empty until one is given
    ClusterKey key;

    // What it has no array for becomes zeros, so that nothing stays of the block that lay there before.
    void WriteStream(const device::StreamAssignment &layout, uint32_t stream, std::byte *out) const;
    void WriteIndices(uint32_t count, uint32_t vertexStart, uint16_t *out) const;
};

} // namespace kivo::render
