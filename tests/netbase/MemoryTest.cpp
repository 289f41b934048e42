/*
 * Tests the memory layer: a size-class allocator, growing arrays, a node pool, and two byte
 * queues. The allocator's state is shared by the whole program, so its fixture shuts it down
 * around each test, and the first call in a test initializes it again. The containers are tested
 * on their own objects. A PageQueue can take its pages from a NodePool, which then has to outlive
 * it.
 */
#include "tests/netbase/Helpers.h"

#include <gmock/gmock.h>

#include <cstring>
#include <random>
#include <thread>

using namespace kivo::netbase;
using testing::ElementsAre;

namespace {

// Before and after each test the allocator is not initialized.
struct Kmem : testing::Test {
    // Other tests in the same program may have used the allocator already.
    Kmem() { netbase_kmem_shutdown(); }
    ~Kmem() override { netbase_kmem_shutdown(); }
    // Returns the usable size of a new block. The block is not freed, so tests that check the
    // usage must not call this.
    static size_t Served(size_t size) { return netbase_kmem_size(netbase_kmem_malloc(size)); }
};

TEST_F(Kmem, UsesTheSmallestSizeClass) {
    // Zero ends the list. 24 becomes a class, but 1500 does not: 1025 bytes still get 2048.
    const size_t extra[] = {24, 1500, 0};
    ASSERT_EQ(netbase_kmem_init(0, 0, extra), 0);
    // The largest class is 65656, which is 8 less than a page of 65664. One byte more bypasses the
    // classes and gets its exact size.
    for (auto [size, usable] : {std::pair<size_t, size_t>(1, 8),
                                {9, 16},
                                {17, 24},
                                {1024, 1024},
                                {1025, 2048},
                                {32769, 65656},
                                {65656, 65656},
                                {65657, 65657}})
        EXPECT_EQ(Served(size), usable) << size;
    netbase_kmem_add_size(120, 1);
    EXPECT_EQ(Served(100), 128u);
    netbase_kmem_add_size(120, 0);
    EXPECT_EQ(Served(100), 120u);
    // Requests above the threshold bypass the classes, so 100 no longer becomes 120.
    netbase_kmem_set_threshold(99);
    EXPECT_EQ(Served(100), 100u);
    // Rounding up must not wrap around to a small size.
    EXPECT_EQ(netbase_kmem_malloc(SIZE_MAX), nullptr);
    EXPECT_EQ(netbase_kmem_waste(8, 65664), 48u);
    EXPECT_EQ(netbase_kmem_waste(65656, 65664), 32u);
}

TEST_F(Kmem, ReallocationMovesBlocksOnlyIfNecessary) {
    for (const KmemTable *table : {netbase_kmem_table(0), netbase_kmem_table(1)}) {
        char *block = static_cast<char *>(table->reallocate(nullptr, 8));
        std::strcpy(block, "1234567");
        // Shrinking 8 bytes to 7 keeps the block, but 6 moves it, although the new block has 8
        // bytes again.
        EXPECT_EQ(table->reallocate(block, 7), block);
        char *moved = static_cast<char *>(table->reallocate(block, 6));
        EXPECT_NE(moved, block);
        EXPECT_EQ(std::string_view(moved, 6), "123456");
        EXPECT_EQ(table->size(moved), 8u);
        // Unlike the standard realloc, a failure frees the old block, so `moved` must not be used
        // or freed after this.
        EXPECT_EQ(table->reallocate(moved, SIZE_MAX), nullptr);
    }
    EXPECT_EQ(netbase_kmem_usage(nullptr, nullptr), 0u) << "a failure frees the old block";
}

TEST_F(Kmem, CountsPagesAndIgnoresASecondRelease) {
    std::vector<void *> blocks(5);
    // 20000 bytes are served from the class of 32768, and filling it shows that all of it is
    // usable.
    for (void *&block : blocks) std::memset(block = netbase_kmem_malloc(20000), 1, 32768);
    netbase_kmem_free(blocks[0]);
    netbase_kmem_free(blocks[0]);
    EXPECT_EQ(netbase_kmem_size(blocks[0]), 0u);
    int inUse, allocations, releases, returned;
    EXPECT_EQ(netbase_kmem_cache_info(1, &inUse, &allocations, &releases, nullptr), 32768);
    // The second release is not counted, so 5 - 1 = 4 blocks remain in use.
    EXPECT_THAT((std::array{inUse, allocations, releases}), ElementsAre(4, 5, 1));
    EXPECT_EQ(netbase_kmem_usage(nullptr, nullptr), 4 * 32768u);
    // Caches are numbered from the largest down: 65656 is 0, 32768 is 1, and halving reaches 8 at
    // 13. There is no 14.
    EXPECT_EQ(netbase_kmem_cache_info(13, nullptr, nullptr, nullptr, nullptr), 8);
    EXPECT_EQ(netbase_kmem_cache_info(14, nullptr, nullptr, nullptr, nullptr), -1);

    for (void *block : blocks) netbase_kmem_free(block);
    netbase_kmem_shrink();
    EXPECT_EQ(netbase_kmem_page_info(&inUse, &allocations, &returned), 65664);
    EXPECT_EQ(inUse, 0);
    // A page holds two blocks of 32768, so five blocks need at least three pages.
    EXPECT_GE(allocations, 3);
    EXPECT_EQ(returned, allocations);
}

TEST_F(Kmem, KeepsNamedCaches) {
    KmemCache *cache = netbase_kmem_cache_create("nodes", 100);
    EXPECT_EQ(netbase_kmem_cache_find("nodes"), cache);
    // Refused for three reasons: the name is taken, the name belongs to a built-in class, and the
    // object does not fit into a page.
    for (auto [name, size] : {std::pair("nodes", 8), {"kmem_64", 8}, {"large", 65664}})
        EXPECT_EQ(netbase_kmem_cache_create(name, size), nullptr);
    void *object = netbase_kmem_cache_alloc(cache);
    EXPECT_EQ(netbase_kmem_size(object), 100u);
    netbase_kmem_cache_delete(cache);
    // Deleting a cache releases its objects too.
    EXPECT_EQ(netbase_kmem_size(object), 0u);
    EXPECT_EQ(netbase_kmem_cache_find("nodes"), nullptr);
    netbase_kmem_cache_delete(netbase_kmem_cache_find("kmem_64"));
    // Without its class, a request for 64 bytes must still get 64 and not 128.
    EXPECT_EQ(Served(64), 64u);
}

TEST_F(Kmem, CanBeReplacedOnlyBeforeItsFirstUse) {
    EXPECT_EQ(netbase_kmem_install(netbase_kmem_table(0)), -1);
    // This special value selects another allocator, which rounds 9 up to 12 instead of 16.
    EXPECT_EQ(netbase_kmem_install(reinterpret_cast<const KmemTable *>(-1)), 0);
    void *block = netbase_kmem_malloc(9);
    EXPECT_EQ(netbase_kmem_size(block), 12u);
    // Must come before the switch back, because the block belongs to the replacement.
    netbase_kmem_free(block);
    EXPECT_EQ(netbase_kmem_install(nullptr), 0);
    // This is the first use of the default allocator, so the next installation is refused.
    EXPECT_EQ(Served(9), 16u);
    EXPECT_EQ(netbase_kmem_install(netbase_kmem_table(1)), -1);
}

TEST_F(Kmem, IsThreadSafe) {
    // Both threads begin with an uninitialized allocator. If they shared a block, one would find
    // the other's mark in it.
    const auto work = [](char mark) {
        for (size_t size = 1; size < 2000; ++size) {
            char *block = static_cast<char *>(std::memset(netbase_kmem_malloc(size), mark, size));
            block = static_cast<char *>(netbase_kmem_realloc(block, 2 * size));
            EXPECT_EQ(std::string_view(block, size), std::string(size, mark));
            netbase_kmem_free(block);
        }
    };
    // The temporaries live until the semicolon, so both threads run together and are joined there.
    std::jthread(work, 'a'), std::jthread(work, 'b');
    EXPECT_EQ(netbase_kmem_usage(nullptr, nullptr), 0u);
}

TEST(ByteVector, CapacityIsAPowerOfTwo) {
    ByteVector *vector = netbase_vec_create();
    for (auto [size, capacity] : {std::pair(5u, 8u), {9, 16}, {10, 16}, {3, 4}, {0, 0}}) {
        netbase_vec_resize(vector, size);
        EXPECT_EQ(vector->capacity, capacity) << size;
    }
    // "0123456789" becomes "012ab3456789", then "02ab3456789". The last erase asks for more than
    // there is and cuts the text to 9 characters.
    netbase_vec_push(vector, "0123456789", 10);
    netbase_vec_insert(vector, 3, "ab", 2);
    netbase_vec_erase(vector, 1, 1);
    netbase_vec_erase(vector, 9, 100);
    EXPECT_EQ(netbase_vec_resize(vector, SIZE_MAX), -1);
    char out[20];
    EXPECT_EQ(std::string_view(out, netbase_vec_pop(vector, out, sizeof out)), "02ab34567");
    // Taking the last byte also frees the memory.
    EXPECT_EQ(vector->data, nullptr);
    netbase_vec_delete(vector);

    ByteArray array;
    netbase_array_init(&array);
    netbase_array_resize(&array, 100);
    std::memcpy(array.data, "0123456789", 10);
    netbase_array_resize(&array, 10);
    EXPECT_EQ(array.capacity, 16u);
    EXPECT_EQ(std::string_view(array.data, array.size), "0123456789");
    netbase_array_destroy(&array);
}

TEST(NodePool, GrowsUpToItsLimitAndReusesTheLastFreedNodeFirst) {
    NodePool *pool = netbase_pool_create(3, 20);
    std::set<int> counts;
    // The pool doubles until the step reaches the limit: 8, 16, 32, and then 32 + 20 = 52.
    for (int i = 0; i < 40; ++i, counts.insert(pool->node_count)) EXPECT_EQ(netbase_pool_alloc(pool), i);
    EXPECT_THAT(counts, ElementsAre(8, 16, 32, 52));
    // Nodes of 3 bytes take 8, and higher indexes lie at lower addresses.
    EXPECT_EQ(static_cast<char *>(netbase_pool_node(pool, 0)) - static_cast<char *>(netbase_pool_node(pool, 1)), 8);
    // The second release of 5 is ignored; otherwise 5 would be handed out twice.
    for (int index : {39, 5, 5}) netbase_pool_free(pool, index);
    // The nodes in use form a list from the newest to the oldest. Without 39 it starts at 38, and
    // without 5 it links 6 to 4.
    EXPECT_THAT((std::array{netbase_pool_head(pool), netbase_pool_next(pool, 6), netbase_pool_prev(pool, 4),
                            netbase_pool_next(pool, 0)}),
                ElementsAre(38, 4, 6, -1));
    EXPECT_THAT((std::array{netbase_pool_alloc(pool), netbase_pool_alloc(pool), netbase_pool_alloc(pool)}),
                ElementsAre(5, 39, 40));
    netbase_pool_delete(pool);
}

TEST(PageQueue, KeepsTheOrderAcrossPages) {
    NodePool *pool = netbase_pool_create(1024, 0);
    // Runs once with a shared pool and once with null, where the queue has to provide its own
    // pages.
    for (NodePool *pages : {pool, static_cast<NodePool *>(nullptr)}) {
        PageQueue queue;
        netbase_pq_init(&queue, pages, 1, 1024);
        // The default seed makes each run use the same sequence.
        std::mt19937 random;
        std::string model(9000, 'x'), piece;
        netbase_pq_write(&queue, model.data(), 9000);
        // A page of 1024 bytes carries 1004 bytes of data.
        EXPECT_EQ(netbase_pq_first(&queue, nullptr), 1004);
        for (int round = 0; round < 300; ++round) {
            // About a quarter of the pieces fill exactly one page, to hit the page boundaries
            // often. Reads are larger than writes on average, so the queue also runs empty.
            piece.assign(random() % 4 ? random() % 2500 : 1004, char(round));
            model.append(piece, 0, netbase_pq_write(&queue, piece.data(), int(piece.size())));
            piece.resize(random() % 3000);
            ASSERT_EQ(piece.substr(0, netbase_pq_read(&queue, piece.data(), int(piece.size()))),
                      model.substr(0, piece.size()));
            // The model loses as much as was requested, and erase stops at its end just as the
            // read does.
            ASSERT_EQ(netbase_pq_size(&queue), int(model.erase(0, piece.size()).size()));
            ASSERT_LE(queue.cached, 4);
        }
        netbase_pq_destroy(&queue);
    }
    EXPECT_EQ(netbase_pool_head(pool), -1);
    netbase_pool_delete(pool);
}

TEST(PageQueue, ReturnsTheWrittenSizeWithoutMemory) {
    // Static because the functions below may not capture anything if they are to become plain
    // function pointers.
    static int blocks;
    blocks = 3; // enough for one chunk and the two lists
    Allocator scarce = {[](Allocator *, size_t size) { return blocks-- > 0 ? std::malloc(size) : nullptr; },
                        [](Allocator *, void *block) { std::free(block); }};
    NodePool pool;
    netbase_pool_init(&pool, 120, &scarce);
    PageQueue queue;
    netbase_pq_init(&queue, &pool, 0, 0);
    // The chunk has 8 nodes of 120 bytes, each with 20 bytes of overhead: 8 * 100 = 800.
    EXPECT_EQ(netbase_pq_write(&queue, std::string(1000, 'x').data(), 1000), 800);
    EXPECT_EQ(netbase_pool_alloc(&pool), -2);
    netbase_pool_destroy(&pool);
}

TEST(RingBuffer, WrapsAndKeepsOneByteFree) {
    char memory[8], larger[10], out[10];
    RingBuffer ring;
    netbase_ring_init(&ring, memory, sizeof memory);
    // One of the 8 bytes stays free to tell a full buffer from an empty one.
    EXPECT_EQ(netbase_ring_write(&ring, "abcdefghi", 9), 7);
    EXPECT_EQ(netbase_ring_write(&ring, "x", 1), 0);
    EXPECT_EQ(netbase_ring_drop(&ring, 5), 5);
    // The offset counts from the read position. After the drop "fg" is left, so this keeps "f",
    // overwrites "g" and wraps around: "f123".
    EXPECT_EQ(netbase_ring_write_at(&ring, 1, "123", 3), 3);
    EXPECT_EQ(netbase_ring_write_at(&ring, 7, "x", 1), 0);
    EXPECT_EQ(std::string_view(out, netbase_ring_peek_at(&ring, 2, out, 9)), "23");
    void *first, *second;
    int firstLength, secondLength;
    netbase_ring_spans(&ring, &first, &firstLength, &second, &secondLength);
    // The data starts at 5, fills the last three bytes and continues with one at the beginning.
    EXPECT_EQ(std::tuple(first, firstLength, second, secondLength), std::tuple(+memory + 5, 3, +memory, 1));
    // A size of 4 holds 3 bytes, too few for the 4 stored. With 10 there is room for 10 - 1 - 4 =
    // 5 more.
    EXPECT_EQ(netbase_ring_resize(&ring, larger, 4), -1);
    EXPECT_EQ(netbase_ring_resize(&ring, larger, 10), 0);
    EXPECT_EQ(netbase_ring_space(&ring), 5);
    EXPECT_EQ(std::string_view(out, netbase_ring_read(&ring, out, 9)), "f123");
}

} // namespace
