#include "netbase/memory/PageQueue.h"

#include "netbase/Inside.h"

#include <climits>
#include <cstring>
#include <span>

namespace kivo::netbase {

struct QueuePage {
    QueuePage *next;
    int capacity;
    int node; // index in the pool

    char *Bytes() { return reinterpret_cast<char *>(this + 1); }
};

namespace {

constexpr int kPageOverhead = 20, kMaxCached = 4;
static_assert(sizeof(QueuePage) <= kPageOverhead);

void Push(PageList &list, QueuePage *page) {
    page->next = nullptr;
    (list.first ? list.last->next : list.first) = page;
    list.last = page;
}

QueuePage *Pop(PageList &list) {
    QueuePage *page = list.first;
    if (!(list.first = page->next)) list.last = nullptr;
    return page;
}

void CacheNewPage(PageQueue *queue) {
    if (queue->pool && queue->pool->node_size <= kPageOverhead) return;
    const int node = queue->pool ? netbase_pool_alloc(queue->pool) : -1;
    const size_t wanted = std::clamp<size_t>(size_t(queue->queued) + kPageOverhead, queue->min_page, queue->max_page);
    void *block = queue->pool ? netbase_pool_node(queue->pool, node) : netbase_kmem_malloc(wanted);
    if (!block) return;
    const size_t size = queue->pool ? queue->pool->node_size : netbase_kmem_size(block);
    Push(queue->cache, new (block) QueuePage{nullptr, int(std::min<size_t>(size, INT_MAX)) - kPageOverhead, node});
    ++queue->cached;
}

void FreePage(PageQueue *queue, QueuePage *page) {
    queue->pool ? netbase_pool_free(queue->pool, page->node) : netbase_kmem_free(page);
}

bool AppendPage(PageQueue *queue) {
    if (queue->cached == 0)
        for (int i = 0; i < 2; ++i) CacheNewPage(queue);
    if (queue->cached == 0) return false;
    Push(queue->pages, Pop(queue->cache));
    --queue->cached;
    queue->write_offset = 0;
    return true;
}

void RecycleFirstPage(PageQueue *queue) {
    Push(queue->cache, Pop(queue->pages));
    queue->read_offset = 0;
    if (!queue->pages.first) queue->write_offset = 0;
    for (++queue->cached; queue->cached > kMaxCached; --queue->cached) FreePage(queue, Pop(queue->cache));
}

std::span<char> Unread(const PageQueue *queue, QueuePage *page) {
    return {page->Bytes() + (page == queue->pages.first ? queue->read_offset : 0),
            page->Bytes() + (page == queue->pages.last ? queue->write_offset : page->capacity)};
}

} // namespace

void netbase_pq_init(PageQueue *queue, NodePool *pool, int pageSizeA, int pageSizeB) {
    const int a = std::clamp(pageSizeA, 1024, 65536), b = std::clamp(pageSizeB, 1024, 65536);
    *queue = {.pool = pool, .max_page = std::max(a, b), .min_page = std::min(a, b)};
}

void netbase_pq_destroy(PageQueue *queue) {
    for (PageList *list : {&queue->pages, &queue->cache})
        while (list->first) FreePage(queue, Pop(*list));
    netbase_pq_init(queue, queue->pool, queue->min_page, queue->max_page);
}

int netbase_pq_write(PageQueue *queue, const void *data, int length) {
    length = std::min(length, INT_MAX - queue->queued);
    int done = 0;
    while (done < length) {
        const bool isFull = !queue->pages.last || queue->write_offset == queue->pages.last->capacity;
        if (isFull && !AppendPage(queue)) break;
        QueuePage *page = queue->pages.last;
        const int count = std::min(length - done, page->capacity - queue->write_offset);
        std::memcpy(page->Bytes() + queue->write_offset, static_cast<const char *>(data) + done, count);
        queue->write_offset += count;
        queue->queued += count;
        done += count;
    }
    return done;
}

int netbase_pq_peek(const PageQueue *queue, void *out, int length) {
    int done = 0;
    for (QueuePage *page = queue->pages.first; page && done < length; page = page->next) {
        const std::span<char> bytes = Unread(queue, page);
        const int count = std::min(length - done, int(bytes.size()));
        if (out) std::memcpy(static_cast<char *>(out) + done, bytes.data(), count);
        done += count;
    }
    return done;
}

int netbase_pq_drop(PageQueue *queue, int length) {
    length = std::clamp(length, 0, queue->queued);
    queue->queued -= length;
    for (int left = length; left > 0;) {
        const int count = std::min(left, queue->pages.first->capacity - queue->read_offset);
        left -= count;
        if ((queue->read_offset += count) == queue->pages.first->capacity) RecycleFirstPage(queue);
    }
    return length;
}

int netbase_pq_read(PageQueue *queue, void *out, int length) {
    return netbase_pq_drop(queue, netbase_pq_peek(queue, out, length));
}
void netbase_pq_clear(PageQueue *queue) { netbase_pq_drop(queue, queue->queued); }
int netbase_pq_size(const PageQueue *queue) { return queue->queued; }

int netbase_pq_first(const PageQueue *queue, void **data) {
    const std::span<char> bytes = queue->queued ? Unread(queue, queue->pages.first) : std::span<char>();
    StoreResult(data, bytes.data());
    return int(bytes.size());
}

} // namespace kivo::netbase
