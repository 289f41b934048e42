/*
 * Lends out vertex and index buffers of the GPU and takes them back all at once. getBuffer()
 * rounds the requested count up to a bucket size, so that requests of similar size can share
 * buffers, and moves an entry from the bucket's free list to its used list, creating one if none
 * is free. recycle() makes all used entries free again and destroys those that have been idle for
 * too long. A borrowed buffer therefore belongs to the caller only until the next recycle().
 */
#include "uikit/render/BufferPools.h"

#include "uikit/base/Director.h"
#include "uikit/base/Log.h"
#include "uikit/hal/Renderer.h"
#include "uikit/render/Vertices.h"

#include <algorithm>
#include <span>

namespace cocos2d {

namespace {

// Each size is about a sixteenth larger than the one before, which limits the waste.
constexpr int kVertexBuckets[] = {
    4,     8,     12,    16,    20,    24,    28,    32,    36,    40,    44,    48,    52,    56,    60,    64,
    68,    72,    76,    80,    88,    96,    104,   112,   120,   128,   136,   144,   156,   168,   180,   192,
    204,   216,   232,   248,   264,   280,   300,   320,   340,   364,   388,   412,   440,   468,   500,   532,
    568,   604,   644,   684,   728,   776,   824,   876,   932,   992,   1056,  1124,  1196,  1272,  1352,  1436,
    1528,  1624,  1728,  1836,  1952,  2076,  2208,  2348,  2496,  2652,  2820,  2996,  3184,  3384,  3596,  3820,
    4060,  4316,  4588,  4876,  5180,  5504,  5848,  6216,  6604,  7016,  7456,  7924,  8420,  8948,  9508,  10104,
    10736, 11408, 12124, 12884, 13692, 14548, 15460, 16428, 17456, 18548, 19708, 20940, 22248, 23640, 25120, 26692,
    28360, 30132, 32016, 34020, 36148, 38408, 40808, 43360, 46072, 48952, 52012, 55264, 58720, 62392, 65536};
// Here the steps are about a twelfth.
constexpr int kIndexBuckets[] = {
    6,      12,     18,     24,     30,     36,     42,     48,     54,     60,    66,    72,    78,    84,
    96,     108,    120,    132,    144,    156,    174,    192,    210,    228,   252,   276,   300,   330,
    360,    390,    426,    462,    504,    546,    594,    648,    702,    762,   828,   900,   978,   1062,
    1152,   1248,   1356,   1470,   1596,   1734,   1878,   2034,   2208,   2394,  2598,  2814,  3048,  3306,
    3582,   3882,   4206,   4560,   4944,   5358,   5808,   6294,   6822,   7392,  8010,  8682,  9408,  10194,
    11046,  11970,  12972,  14058,  15234,  16506,  17886,  19380,  21000,  22752, 24648, 26706, 28932, 31344,
    33960,  36792,  39858,  43182,  46782,  50682,  54906,  59484,  64446,  69816, 75636, 81942, 88770, 96168,
    104184, 112866, 122274, 132468, 143508, 155472, 168432, 182472, 197682, 200000};
// Notices entries lost or added while editing. The ascending order, which the binary search needs,
// is not checked.
static_assert(std::size(kVertexBuckets) == 127 && std::size(kIndexBuckets) == 108);

int findBucket(std::span<const int> buckets, int count, const char *tooMany) {
    // Finds the smallest size that is not below the count: 100 vertices get 104, and 96 get
    // exactly 96.
    const auto bucket = std::ranges::lower_bound(buckets, count);
    if (bucket != buckets.end()) return *bucket;
    logWithLevel(kLogError, tooMany, count);
    // A count above the largest bucket is logged but still served, with a size of its own.
    return count;
}

} // namespace

std::shared_ptr<hal::BufferSlots> createQuadSlots(const std::shared_ptr<hal::VertexBuffer> &buffer) {
    auto slots = hal::g_currentRenderer->createBufferSlots(hal::VertexLayout::POSITION3_COLOR_TEXCOORD);
    slots->setVertexBuffer(0, buffer);
    return slots;
}

// The slots are built from the vertex buffer, so that member must be declared before them. The
// buffer starts without data, and its size is given in bytes.
VertexBufferEntry::VertexBufferEntry(int count)
    : vertexCount(count),
      vertexBuffer(hal::g_currentRenderer->createVertexBuffer(nullptr, count * int(sizeof(V3F_C4B_T2F)))),
      slots(createQuadSlots(vertexBuffer)) {}

int VertexBufferEntry::roundUp(int count) {
    return findBucket(kVertexBuckets, count,
                      "VertexBufferPool::getRealVertexNum desiredVertexNum(%d) should not greater than 65536");
}

// 16-bit indices reach 65536 vertices, which is also the largest vertex bucket.
IndexBufferEntry::IndexBufferEntry(int count)
    : indexCount(count),
      indexBuffer(hal::g_currentRenderer->createIndexBuffer(nullptr, count * int(sizeof(uint16_t)))) {}

int IndexBufferEntry::roundUp(int count) {
    return findBucket(kIndexBuckets, count,
                      "IndexBufferPool::getRealVertexNum desiredIndexNum(%d) should not greater than 200000");
}

template <class Entry>
BufferPool<Entry> &BufferPool<Entry>::getInstance() {
    // Each entry type has its own pool. It is never deleted, so no buffers are released during the
    // program's exit, when the renderer may be gone.
    static BufferPool &pool = *new BufferPool;
    return pool;
}

template <class Entry>
Entry &BufferPool<Entry>::getBuffer(int count) {
    const int size = getRealVertexNum(count);
    Bucket &bucket = _buckets[size];
    // Created with the rounded size, not the requested one, so that it fits every later request
    // for this bucket.
    if (bucket.free.empty()) bucket.free.emplace_front(size);
    // Splicing relinks the list node without copying the entry, so references to it stay valid.
    bucket.used.splice(bucket.used.begin(), bucket.free, bucket.free.begin());
    bucket.used.front().frame = Director::getInstance()->getTotalFrames();
    return bucket.used.front();
}

template <class Entry>
void BufferPool<Entry>::recycle() {
    const uint32_t now = Director::getInstance()->getTotalFrames();
    for (auto &[size, bucket] : _buckets) {
        // Runs before the used entries are added, so those are spared. The unsigned difference
        // remains right when the frame counter wraps around: 2 minus 4294967295 is 3.
        bucket.free.remove_if([now](const Entry &entry) { return now - entry.frame > kMaxIdleFrames; });
        // Recently used entries go to the front, where getBuffer() takes them. Surplus ones thus
        // stay at the back and grow old enough to be destroyed.
        bucket.free.splice(bucket.free.begin(), bucket.used);
    }
    // The used lists are empty by now, so a bucket without free entries holds nothing. Erasing has
    // to wait until the loop over the buckets is done.
    std::erase_if(_buckets, [](const auto &entry) { return entry.second.free.empty(); });
}

// The members are defined in this file, so both kinds of pool must be instantiated here for other
// files to link.
template class BufferPool<VertexBufferEntry>;
template class BufferPool<IndexBufferEntry>;

} // namespace cocos2d
