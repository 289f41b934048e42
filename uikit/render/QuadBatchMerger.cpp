/*
 * Turns the commands of a flush into one index array and a list of draws. The vertices stay where
 * they are, so regrouping and culling happen purely through the indices. process() first gets a
 * map from commands to draws, then writes the indices by it, uploads them once and issues one
 * indexed batch per draw.
 */
#include "uikit/render/QuadBatchMerger.h"

#include "uikit/render/BufferPools.h"
#include "uikit/render/QuadCommand.h"
#include "uikit/render/Renderer.h"

namespace cocos2d {

namespace {

constexpr int kIndicesAQuad = 6;

} // namespace

void QuadBatchMerger::clear() {
    _entries.clear();
    _key.clear();
    _mixed = false;
}

const MergeMap &QuadBatchMerger::getMergeMap(const QuadBounds &area) {
    if (_mixed) return _cache.get(_key, area);
    _plainMap.drawOf.resize(_key.size());
    bool anyVisible = false;
    for (size_t i = 0; i < _key.size(); ++i) {
        const bool visible = _key[i].bounds.overlaps(area);
        _plainMap.drawOf[i] = visible ? 0 : MergeMap::kCulled;
        anyVisible |= visible;
    }
    // Becomes 0 or 1. With nothing visible there is no draw, and process() stops at an index count
    // of 0.
    _plainMap.drawCount = anyVisible;
    return _plainMap;
}

// Writes the indices draw by draw, and within a draw in the order of the commands. Returns the number of quads.
int QuadBatchMerger::writeIndices(const MergeMap &map) {
    _draws.reserve(_entries.capacity());
    _draws.assign(size_t(map.drawCount), {});
    // Runs backwards, so that the last command written to a draw is its first in queue order.
    for (size_t i = _entries.size(); i-- > 0;) {
        if (map.drawOf[i] == MergeMap::kCulled) continue;
        Draw &draw = _draws[size_t(map.drawOf[i])];
        draw.command = _entries[i].command;
        draw.quadCount += _entries[i].quadCount;
    }
    int total = 0;
    // A running sum: draws of 2, 3 and 1 quads start at quads 0, 2 and 5, and the total is 6.
    for (Draw &draw : _draws) draw.nextQuad = std::exchange(total, total + draw.quadCount);
    _indices.resize(std::max(_indices.size(), size_t(kIndicesAQuad * total)));

    int quad = 0;
    for (size_t i = 0; i < _entries.size(); ++i) {
        // Culled commands advance the position too, because their vertices still take up space in
        // the buffer.
        const int first = std::exchange(quad, quad + _entries[i].quadCount);
        if (map.drawOf[i] == MergeMap::kCulled) continue;
        int &next = _draws[size_t(map.drawOf[i])].nextQuad;
        uint16_t *out = &_indices[size_t(kIndicesAQuad * next)];
        next += quad - first;
        // The quad at position 5 has vertices 20 to 23 and gets the indices 21, 23, 22, 22, 20,
        // 21.
        for (int v = 4 * first; v < 4 * quad; v += 4)
#pragma GCC unroll 6
            for (int corner : {1, 3, 2, 2, 0, 1}) *out++ = uint16_t(v + corner);
    }
    return total;
}

void QuadBatchMerger::process(Renderer &renderer) {
    const Rect area = renderer.getShownArea();
    const int indexCount =
        kIndicesAQuad * writeIndices(getMergeMap({area.getMinX(), area.getMinY(), area.getMaxX(), area.getMaxY()}));
    // Comes before the early return, so that a failed upload leaves no commands for the next
    // flush. The draws and indices used below are not cleared.
    clear();
    const std::shared_ptr<hal::IndexBuffer> &indices = IndexBufferPool::getInstance().getBuffer(indexCount).indexBuffer;
    if (indexCount == 0 || !indices->update(0, indexCount * int(sizeof(uint16_t)), _indices.data())) return;
    for (int firstIndex = 0; const Draw &draw : _draws) {
        draw.command->useMaterial();
        renderer.drawIndexedBatch(indices, firstIndex, 2 * draw.quadCount);
        renderer.addDrawnBatches(1);
        renderer.addDrawnVertices(4 * draw.quadCount);
        firstIndex += kIndicesAQuad * draw.quadCount;
    }
}

} // namespace cocos2d
