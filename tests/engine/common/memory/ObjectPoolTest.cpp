/*
 * Checks which slot a pool hands out next, when it frees chunks, what it refuses and how it
 * behaves between threads. Most checks compare addresses, so the order of Alloc and Free calls
 * matters. Counted::alive is shared by all tests, so a test that leaves objects behind sets it
 * back to 0. The last test covers value blocks, which come zeroed.
 */
#include "engine/common/memory/ObjectPool.h"
#include "engine/common/memory/ValueBlock.h"
#include "tests/support/CapturedLog.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <cstring>
#include <thread>
#include <vector>

namespace kivo::common {
namespace {

struct Counted {
    // Atomic because the thread tests create and destroy objects at the same time.
    static inline std::atomic<int> alive = 0;
    explicit Counted(int number = 0) : value(number) { ++alive; }
    ~Counted() { --alive; }
    int value;
    char rest[20];
};

// Objects are numbered in the order they are made, so in a new pool the index also tells the
// chunk.
template <class Pool>
std::vector<Counted *> Fill(Pool &pool, int count) {
    std::vector<Counted *> objects;
    for (int i = 0; i < count; ++i) objects.push_back(pool.Alloc(i));
    return objects;
}

ptrdiff_t Distance(const void *from, const void *to) {
    return static_cast<const char *>(to) - static_cast<const char *>(from);
}

TEST(ObjectPool, ReusesTheLastFreedSlotFirst) {
    static constinit ObjectPool<Counted> pool; // needs no code to run before its first use
    EXPECT_EQ(pool.Slots().ChunkCount(), 0u);
    std::vector<Counted *> objects = Fill(pool, 3);
    ptrdiff_t step = ptrdiff_t(pool.Slots().SlotSize());
    EXPECT_EQ(Distance(objects[0], objects[1]), step);
    EXPECT_EQ(Distance(objects[0], objects[2]), 2 * step);

    pool.Free(objects[0]);
    pool.Free(objects[1]);
    EXPECT_EQ(Counted::alive, 1);
    // Slot 1 was freed last and so comes back first, then slot 0. Only then is the untouched
    // fourth slot used, 3 steps from the first.
    EXPECT_EQ(pool.Alloc(), objects[1]);
    EXPECT_EQ(pool.Alloc(), objects[0]);
    EXPECT_EQ(Distance(objects[0], pool.Alloc()), 3 * step);
    pool.Free(nullptr);
    Counted::alive = 0;
}

TEST(ObjectPool, FillsOldChunksFirstAndFreesEmptyOnes) {
    ObjectPool<Counted, 100> pool;
    std::vector<Counted *> objects = Fill(pool, 300);
    EXPECT_EQ(pool.Slots().ChunkCount(), 3u);

    pool.Free(objects[150]);
    pool.Free(objects[20]);
    pool.Free(objects[299]);
    // Object 299 was freed last, but the pool prefers older chunks: 20 lies in the first, 150 in
    // the second and 299 in the third.
    EXPECT_EQ(pool.Alloc(), objects[20]);
    EXPECT_EQ(pool.Alloc(), objects[150]);
    EXPECT_EQ(pool.Alloc(), objects[299]);

    for (int i = 100; i < 200; ++i) pool.Free(objects[i]);
    EXPECT_EQ(pool.Slots().ChunkCount(), 2u) << "the one in the middle goes at once";
    for (int i = 200; i < 300; ++i) pool.Free(objects[i]);
    for (int i = 0; i < 100; ++i) pool.Free(objects[i]);
    EXPECT_EQ(pool.Slots().ChunkCount(), 1u) << "the last one stays";
    EXPECT_EQ(Counted::alive, 0);
    // Object 99 was freed last and is reused first, so the hundredth allocation gets slot 0.
    EXPECT_EQ(Fill(pool, 100).back(), objects[0]) << "its slots serve again";
    EXPECT_EQ(pool.Slots().ChunkCount(), 1u);
    Counted::alive = 0;
}

TEST(ObjectPool, RefusesInvalidPointers) {
    ObjectPool<Counted> pool;
    std::vector<Counted *> objects = Fill(pool, 3);
    pool.Free(objects[1]);
    tests::CapturedLog log;
    pool.Free(objects[1]);
    EXPECT_TRUE(log.Has("Fatal Error! invalid memory!"));
    // Three were made and one was freed, so 2 must remain.
    EXPECT_EQ(Counted::alive, 2) << "a second destruction would count";
    EXPECT_EQ(pool.Alloc(), objects[1]);
    EXPECT_NE(pool.Alloc(), objects[1]) << "a slot given back twice would be handed out twice";

    // Writes beyond the end of the object.
    std::memset(static_cast<void *>(objects[0]), 'x', pool.Slots().SlotSize() - sizeof(void *));
    pool.Free(objects[0]);
    // The pool notices the overwritten bytes and does not reuse the slot.
    EXPECT_NE(pool.Alloc(), objects[0]);
    Counted::alive = 0;
}

TEST(ObjectPool, KeepsTheAlignmentOfItsObjects) {
    struct alignas(64) Wide {
        char bytes[72];
    };
    ObjectPool<Wide, 3> pool;
    // Wide takes 128 bytes, 72 rounded up to its alignment. Seven objects need three chunks of 3,
    // so the start of a chunk is tested too.
    for (int i = 0; i < 7; ++i) EXPECT_EQ(reinterpret_cast<uintptr_t>(pool.Alloc()) % 64, 0u);
}

// Many threads exchange objects. There are more threads than lanes in the pool. Each object belongs to one thread at
// a time.
TEST(ObjectPool, AnyThreadCanFreeAnyObject) {
    constexpr int kThreads = 20, kRounds = 3000;
    ObjectPool<Counted, 64> pool;
    std::atomic<Counted *> places[97] = {};
    std::atomic<int> mixedUp = 0;
    auto drop = [&](Counted *object) {
        if (!object) return;
        // Both fields hold the number of the thread that made the object. They differ if a slot
        // was handed to two threads at once.
        if (object->value != object->rest[0]) ++mixedUp;
        pool.Free(object);
    };
    std::vector<std::thread> threads;
    for (int number = 0; number < kThreads; ++number) {
        threads.emplace_back([&, number] {
            for (int round = 0; round < kRounds; ++round) {
                Counted *object = pool.Alloc(number);
                object->rest[0] = char(number);
                // The atomic exchange gives each pointer to exactly one thread, which frees it
                // whoever made it. Thread 4 in round 3 uses place (93 + 4) % 97 = 0.
                drop(places[size_t(round * 31 + number) % std::size(places)].exchange(object));
            }
        });
    }
    for (std::thread &thread : threads) thread.join();
    // The threads have ended, so what is left in the places can be freed without a race.
    for (std::atomic<Counted *> &slot : places) drop(slot);
    EXPECT_EQ(mixedUp, 0);
    EXPECT_EQ(Counted::alive, 0);
}

TEST(ObjectPool, ReusesChunksOfFinishedThreads) {
    ObjectPool<Counted, 100> pool;
    for (int i = 0; i < 50; ++i) {
        std::vector<Counted *> objects;
        // Each thread fills one chunk and ends before its objects are freed here. If chunks stayed
        // tied to finished threads, their number would grow with the rounds.
        std::thread([&] { objects = Fill(pool, 100); }).join();
        for (Counted *object : objects) pool.Free(object);
    }
    EXPECT_LE(pool.Slots().ChunkCount(), 2u);
}

TEST(ValueBlock, IsZeroedAndAlignedInEverySize) {
    for (size_t size : {17, 32, 64, 112, 113, 1024, 5000}) {
        void *block = AllocValueBlock(size);
        // The block is dirtied before it is freed, so a reused one shows whether it is zeroed
        // again. Free needs the size given to Alloc.
        std::memset(block, 0xFF, size);
        FreeValueBlock(block, size);
        auto bytes = static_cast<char *>(AllocValueBlock(size));
        EXPECT_EQ(std::count(bytes, bytes + size, 0), ptrdiff_t(size)) << size;
        EXPECT_EQ(reinterpret_cast<uintptr_t>(bytes) % 16, 0u) << size;
        FreeValueBlock(bytes, size);
    }
    FreeValueBlock(nullptr, 32);
}

} // namespace
} // namespace kivo::common
