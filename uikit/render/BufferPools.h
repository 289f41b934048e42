#pragma once

#include "uikit/hal/Buffers.h"

#include <list>
#include <map>

namespace cocos2d {

// The buffer contains V3F_C4B_T2F vertices.
std::shared_ptr<hal::BufferSlots> createQuadSlots(const std::shared_ptr<hal::VertexBuffer> &buffer);
struct VertexBufferEntry {
    explicit VertexBufferEntry(int count);
    static int roundUp(int count);

    uint32_t frame = 0; // frame of the last use
    int vertexCount;
    std::shared_ptr<hal::VertexBuffer> vertexBuffer;
    std::shared_ptr<hal::BufferSlots> slots;
};

struct IndexBufferEntry {
    explicit IndexBufferEntry(int count);
    static int roundUp(int count);

    uint32_t frame = 0;
    int indexCount;
    std::shared_ptr<hal::IndexBuffer> indexBuffer;
};

// Buffers in a few fixed sizes. Each is used at most once per frame, so that no upload has to wait for a draw that
// still reads the buffer. A UI that does not change creates no new buffers. Frames are counted by the director. Main
// thread only.
template <class Entry>
class BufferPool {
public:
    static constexpr uint32_t kMaxIdleFrames = 100;

    // Lives as long as the process; the director empties it when it ends.
    static BufferPool &getInstance();
    // The buffer size for a request. If the request is above the largest size, logs an error and returns the request
    // itself.
    static int getRealVertexNum(int desired) { return Entry::roundUp(desired); }

    // The caller may use the buffer until recycle().
    Entry &getBuffer(int count);
    // Ends the frame: all buffers are free again, and those that have not been used for too long are released.
    void recycle();
    void releaseAll() { _buckets.clear(); }

private:
    // The most recently used buffer is the first in each list.
    struct Bucket {
        std::list<Entry> free, used;
    };
    std::map<int, Bucket> _buckets;
};

using VertexBufferPool = BufferPool<VertexBufferEntry>;
using IndexBufferPool = BufferPool<IndexBufferEntry>;

} // namespace cocos2d
