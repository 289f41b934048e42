#pragma once

#include "netbase/memory/NodePool.h"

namespace kivo::netbase {

struct QueuePage;
struct PageList {
    QueuePage *first, *last;
};

// A queue of bytes, stored in a list of pages. 20 bytes of each page are used for its header. Up to four empty pages
// are kept for later writes. Not thread-safe.
struct PageQueue {
    NodePool *pool; // allocates the pages; null: kmem
    PageList pages;
    PageList cache;
    int read_offset;  // in the first page
    int write_offset; // in the last page
    int queued;
    int cached;
    int max_page; // a new page in kmem has the size of the queued data, but at least min_page and at most max_page
    int min_page;
};

NETBASE_BEGIN

// The order of the two page sizes does not matter. Both are clamped to 1024 to 65536.
void netbase_pq_init(PageQueue *queue, NodePool *pool, int pageSizeA, int pageSizeB);
void netbase_pq_destroy(PageQueue *queue);
// These return the number of bytes that were processed. A write only processes fewer bytes if there is not enough
// memory.
int netbase_pq_write(PageQueue *queue, const void *data, int length);
int netbase_pq_read(PageQueue *queue, void *out, int length);
int netbase_pq_peek(const PageQueue *queue, void *out, int length);
int netbase_pq_drop(PageQueue *queue, int length);
void netbase_pq_clear(PageQueue *queue);
int netbase_pq_size(const PageQueue *queue);
// Returns a pointer to the data in the first page, and its size.
int netbase_pq_first(const PageQueue *queue, void **data);

NETBASE_END

} // namespace kivo::netbase
