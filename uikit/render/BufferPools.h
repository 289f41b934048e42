#pragma once

#include "uikit/hal/Buffers.h"

#include <list>
#include <map>

namespace cocos2d {

// Both of V3F_C4B_T2F.
std::shared_ptr<hal::BufferSlots> createQuadSlots(const std::shared_ptr<hal::VertexBuffer> &buffer);
struct VertexBufferEntry {
    explicit VertexBufferEntry(int count);
    static int roundUp(int count);

    uint32_t frame = 0; // in which it was last taken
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

// Buffers in a few fixed sizes, each lent at most once a frame: no upload waits for a draw that still reads it, and a
// steady UI makes none. Its clock is the director's count of frames. Main thread only.
template <class Entry>
class BufferPool {
public:
    static constexpr uint32_t kMaxIdleFrames = 100;

    // Lives as long as the process; the director empties it when it ends.
    static BufferPool &getInstance();
    // The size that a request gets. Above the largest: the request itself, and a line in the log.
    static int getRealVertexNum(int desired) { return Entry::roundUp(desired); }

    // The caller's until `recycle`.
    Entry &getBuffer(int count);
    // Ends the frame: takes all back, and drops those that have lain idle for too long.
    void recycle();
    void releaseAll() { _buckets.clear(); }

private:
    // The front of each is what was taken last.
    struct Bucket {
        std::list<Entry> free, used;
    };
    std::map<int, Bucket> _buckets;
};

using VertexBufferPool = BufferPool<VertexBufferEntry>;
using IndexBufferPool = BufferPool<IndexBufferEntry>;

} // namespace cocos2d
