#pragma once

#include "netbase/memory/ByteVector.h"

namespace kivo::netbase {

// A pool of nodes of the same size, which are identified by their index. Nodes never move. The node that was freed last
// is reused first. The pool starts with 8 nodes, doubles its size when it is full, and only frees its memory when it is
// destroyed. Not thread-safe.
struct NodePool {
    Allocator *allocator;
    ByteVector links; // one record per node
    ByteVector chunks;
    int free_count;
    int node_count;
    int grow_limit; // maximum number of nodes that are added at once; 0: no limit
    size_t node_size;
    int free_head;
    int used_head;
};

NETBASE_BEGIN

void netbase_pool_init(NodePool *pool, size_t nodeSize, Allocator *allocator);
void netbase_pool_destroy(NodePool *pool);
NodePool *netbase_pool_create(size_t nodeSize, int growLimit); // allocates everything in kmem
void netbase_pool_delete(NodePool *pool);

int netbase_pool_alloc(NodePool *pool); // returns the index; -2 if there is not enough memory
void netbase_pool_free(NodePool *pool, int index);
void *netbase_pool_node(const NodePool *pool, int index); // null if the index is out of range
// Iterate over the nodes in use, starting with the newest. Return -1 at the end.
int netbase_pool_head(const NodePool *pool);
int netbase_pool_next(const NodePool *pool, int index);
int netbase_pool_prev(const NodePool *pool, int index);

NETBASE_END

// For the library's own source files. Returns null if the node is not in use.
void *NodeInUse(const NodePool *pool, int index);

} // namespace kivo::netbase
