/*
 * Hands out nodes of one size that callers address by index. Node memory comes in chunks that stay
 * in place, while the array of links, one for each node, may move when it grows. An index is
 * either on the free list or on the used list, and both run through the links. Allocation takes
 * the head of the free list and grows the pool if the list is empty; freeing puts the index back
 * at the head, so it is reused first.
 */
#include "netbase/memory/NodePool.h"

#include "netbase/Inside.h"

#include <climits>
#include <span>

namespace kivo::netbase {

namespace {

struct Link {
    // An index of -1 ends a list.
    int previous, next; // free nodes only have `next`
    void *address;
    bool isUsed;
};

// The reference becomes invalid when Grow resizes the links.
Link &LinkOf(const NodePool *pool, int index) { return reinterpret_cast<Link *>(pool->links.data)[index]; }

bool Grow(NodePool *pool) {
    const int old = pool->node_count;
    // Starts with 8 nodes and then doubles, up to the limit for one step. With a limit of 10, the
    // count goes 8, 16, 26.
    const int added = std::min(old ? old : 8, pool->grow_limit > 0 ? pool->grow_limit : INT_MAX);
    if (added > INT_MAX - old || pool->node_size > PTRDIFF_MAX / size_t(added)) return false;
    char *chunk = static_cast<char *>(Allocate(pool->allocator, added * pool->node_size));
    // A failure leaves node_count unchanged, so links that were already added are ignored and set
    // up by the next attempt.
    if (!chunk || netbase_vec_resize(&pool->links, size_t(old + added) * sizeof(Link)) != 0 ||
        netbase_vec_push(&pool->chunks, &chunk, sizeof chunk) != 0) {
        Free(pool->allocator, chunk);
        return false;
    }
    // Runs backwards so that the lowest new index ends up at the head of the free list. Addresses
    // run the other way: the highest index gets the start of the chunk.
    for (int index = old + added - 1; index >= old; --index, chunk += pool->node_size) {
        LinkOf(pool, index) = {.previous = -1, .next = pool->free_head, .address = chunk};
        pool->free_head = index;
    }
    pool->node_count += added;
    pool->free_count += added;
    return true;
}

} // namespace

// Node sizes are rounded up to a multiple of 8, so 0 becomes 8 and 13 becomes 16. Without a grow
// limit, the pool doubles freely.
void netbase_pool_init(NodePool *pool, size_t nodeSize, Allocator *allocator) {
    *pool = {.allocator = allocator,
             .links = {.allocator = allocator},
             .chunks = {.allocator = allocator},
             .node_size = (std::clamp<size_t>(nodeSize, 1, PTRDIFF_MAX) + 7) / 8 * 8,
             .free_head = -1,
             .used_head = -1};
}

void netbase_pool_destroy(NodePool *pool) {
    for (void *chunk : std::span(reinterpret_cast<void **>(pool->chunks.data), pool->chunks.size / sizeof(void *)))
        Free(pool->allocator, chunk);
    netbase_vec_destroy(&pool->links);
    netbase_vec_destroy(&pool->chunks);
    // Leaves an empty pool that can be used again, with the same node size and allocator but no
    // grow limit.
    netbase_pool_init(pool, pool->node_size, pool->allocator);
}

NodePool *netbase_pool_create(size_t nodeSize, int growLimit) {
    auto *pool = New<NodePool>();
    if (!pool) return nullptr;
    netbase_pool_init(pool, nodeSize, netbase_kmem_allocator());
    pool->grow_limit = growLimit;
    return pool;
}

void netbase_pool_delete(NodePool *pool) {
    if (pool) netbase_pool_destroy(pool);
    Delete(pool);
}

int netbase_pool_alloc(NodePool *pool) {
    // Failure is -2, which differs from the -1 that ends a list.
    if (pool->free_head < 0 && !Grow(pool)) return -2;
    const int index = pool->free_head;
    Link &link = LinkOf(pool, index);
    pool->free_head = link.next;
    --pool->free_count;
    // The new node becomes the head, so a walk over the used list starts with the newest one. Its
    // memory is not cleared.
    link = {.previous = -1, .next = pool->used_head, .address = link.address, .isUsed = true};
    if (pool->used_head >= 0) LinkOf(pool, pool->used_head).previous = index;
    return pool->used_head = index;
}

void netbase_pool_free(NodePool *pool, int index) {
    // Ignores indexes that are out of range or already free, so freeing twice does not damage the
    // lists.
    if (!NodeInUse(pool, index)) return;
    Link &link = LinkOf(pool, index);
    (link.previous < 0 ? pool->used_head : LinkOf(pool, link.previous).next) = link.next;
    if (link.next >= 0) LinkOf(pool, link.next).previous = link.previous;
    link = {.previous = -1, .next = pool->free_head, .address = link.address};
    pool->free_head = index;
    ++pool->free_count;
}

void *netbase_pool_node(const NodePool *pool, int index) {
    return pool && index >= 0 && index < pool->node_count ? LinkOf(pool, index).address : nullptr;
}

void *NodeInUse(const NodePool *pool, int index) {
    void *node = netbase_pool_node(pool, index);
    return node && LinkOf(pool, index).isUsed ? node : nullptr;
}

int netbase_pool_head(const NodePool *pool) { return pool ? pool->used_head : -1; }
// Returns -1 for a free node, so fetch the next index before freeing the current one.
int netbase_pool_next(const NodePool *pool, int index) {
    return NodeInUse(pool, index) ? LinkOf(pool, index).next : -1;
}
int netbase_pool_prev(const NodePool *pool, int index) {
    return NodeInUse(pool, index) ? LinkOf(pool, index).previous : -1;
}

} // namespace kivo::netbase
