#pragma once

#include "netbase/memory/NodePool.h"

namespace kivo::netbase {

struct QueuePage;
struct PageList {
    QueuePage *first, *last;
};

// A queue of bytes in a chain of pages, each of which holds 20 bytes less than its size. Up to four empty ones are kept
// for the next write. One thread at a time.
struct PageQueue {
    NodePool *pool; // of the pages; null for kmem
    PageList pages;
    PageList cache;
    int read_offset;  // in the first page
    int write_offset; // in the last
    int queued;
    int cached;
    int max_page; // a page from kmem is as large as what is queued, within these two
    int min_page;
};

NETBASE_BEGIN

// The two page sizes in any order; they are held to 1024 to 65536.
void netbase_pq_init(PageQueue *queue, NodePool *pool, int pageSizeA, int pageSizeB);
void netbase_pq_destroy(PageQueue *queue);
// Each answers how many bytes it has moved: a write moves fewer only without memory.
int netbase_pq_write(PageQueue *queue, const void *data, int length);
int netbase_pq_read(PageQueue *queue, void *out, int length);
int netbase_pq_peek(const PageQueue *queue, void *out, int length);
int netbase_pq_drop(PageQueue *queue, int length);
void netbase_pq_clear(PageQueue *queue);
int netbase_pq_size(const PageQueue *queue);
int netbase_pq_first(const PageQueue *queue, void **data); // the bytes of the first page, in place

NETBASE_END

} // namespace kivo::netbase
