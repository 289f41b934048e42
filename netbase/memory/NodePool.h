#pragma once

#include "netbase/memory/ByteVector.h"

namespace kivo::netbase {

// Nodes of one size, known by their index. A node never moves, and the one freed last is handed out first. The pool
// doubles from 8 nodes and gives its memory back only at its end. One thread at a time.
struct NodePool {
    Allocator *allocator;
    ByteVector links; // one record a node
    ByteVector chunks;
    int free_count;
    int node_count;
    int grow_limit; // the most nodes added at once; 0 for any number
    size_t node_size;
    int free_head;
    int used_head;
};

NETBASE_BEGIN

void netbase_pool_init(NodePool *pool, size_t nodeSize, Allocator *allocator);
void netbase_pool_destroy(NodePool *pool);
NodePool *netbase_pool_create(size_t nodeSize, int growLimit); // all of it in kmem
void netbase_pool_delete(NodePool *pool);

int netbase_pool_alloc(NodePool *pool); // the index; -2 without memory
void netbase_pool_free(NodePool *pool, int index);
void *netbase_pool_node(const NodePool *pool, int index); // null for an index that the pool does not have
// The nodes in use, the newest first; -1 at the ends.
int netbase_pool_head(const NodePool *pool);
int netbase_pool_next(const NodePool *pool, int index);
int netbase_pool_prev(const NodePool *pool, int index);

NETBASE_END

// For the library's own files: null unless the node is in use.
void *NodeInUse(const NodePool *pool, int index);

} // namespace kivo::netbase
