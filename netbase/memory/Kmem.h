#pragma once

#include "netbase/Api.h"

namespace kivo::netbase {

// The allocator behind the library's containers, strings and streams. A request is served by the smallest size class
// that holds it, from pages that the class carves up; a larger one by the heap. It sets itself up at the first use and
// lasts as long as the process. Any thread.

struct KmemCache; // a size class, or a caller's cache of objects of one size

struct KmemTable {
    void *(*allocate)(size_t size);
    void (*free)(void *block);
    void *(*reallocate)(void *block, size_t size);
    size_t (*size)(const void *block);
    void (*shrink)();
};

// Where a container gets its memory. Null stands for the heap.
struct Allocator {
    void *(*allocate)(Allocator *self, size_t size);
    void (*free)(Allocator *self, void *block);
};

NETBASE_BEGIN

void *netbase_kmem_malloc(size_t size); // aligned to 8 bytes; null without memory
void netbase_kmem_free(void *block);    // one that is not handed out is ignored
// A block stays where it is while the size fills more than three quarters of it. When a new one can't be had, the old
// one is freed all the same.
void *netbase_kmem_realloc(void *block, size_t size);
size_t netbase_kmem_size(const void *block); // usable bytes; 0 for one that is not handed out
void netbase_kmem_shrink();                  // gives back the pages that hold nothing
Allocator *netbase_kmem_allocator();

// Before the first use: pages of (1 << shift) + 128 bytes, where 0 is a shift of 16, and further size classes in a list
// that a 0 ends. Every page is a block of the heap, with `directPages` or without. -1 for a shift above 30.
int netbase_kmem_init(int shift, int directPages, const size_t *extraSizes);
void netbase_kmem_shutdown(); // frees everything that was handed out
// No class is added beside one of that size or, with `near`, one up to an eighth larger. -1: it fits no page.
int netbase_kmem_add_size(size_t size, int near);
void netbase_kmem_set_threshold(size_t bytes); // larger requests go to the heap; 0 for none

// Before the first use: sends the five calls of the table elsewhere. Null takes that back; the address -1 stands for
// the plain table. -1 when it is too late, or the table would send kmem to itself.
int netbase_kmem_install(const KmemTable *table);
const KmemTable *netbase_kmem_table(int plain); // the heap with a size before each block; or kmem's own calls

// 31 characters of the name count. Null when it is taken, or the size is not below a page's.
KmemCache *netbase_kmem_cache_create(const char *name, size_t size);
void netbase_kmem_cache_delete(KmemCache *cache);     // with its objects; a size class stays
KmemCache *netbase_kmem_cache_find(const char *name); // the classes are "kmem_8", "kmem_16", ...
void *netbase_kmem_cache_alloc(KmemCache *cache);
void netbase_kmem_cache_free(KmemCache *cache, void *object);

// Any of the results may be null.
// The object size of a class, counted in the order of their making; -1 past the last.
int netbase_kmem_cache_info(int index, int *inUse, int *allocations, int *releases, int *cached);
int netbase_kmem_page_info(int *inUse, int *handedOut, int *returned); // the size of a page
size_t netbase_kmem_usage(size_t *bytesInUse, size_t *pageMemory);     // the bytes in use in size classes
size_t netbase_kmem_waste(size_t objectSize, size_t pageSize);

NETBASE_END

} // namespace kivo::netbase
