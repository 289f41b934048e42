#pragma once

#include "netbase/Api.h"

namespace kivo::netbase {

// The allocator for the library's containers, strings, and streams. Each request is served from the smallest size class
// that is large enough. A size class divides its pages into slots of this size. Larger requests go to the heap. The
// allocator initializes itself on first use, and exists until the process ends. Thread-safe.

struct KmemCache; // a size class, or a cache for objects of one size that the caller has created

struct KmemTable {
    void *(*allocate)(size_t size);
    void (*free)(void *block);
    void *(*reallocate)(void *block, size_t size);
    size_t (*size)(const void *block);
    void (*shrink)();
};

// The allocator of a container. Null means the heap.
struct Allocator {
    void *(*allocate)(Allocator *self, size_t size);
    void (*free)(Allocator *self, void *block);
};

NETBASE_BEGIN

void *netbase_kmem_malloc(size_t size); // aligned to 8 bytes; returns null if there is not enough memory
void netbase_kmem_free(void *block);    // ignores addresses that are not allocated
// Keeps the block if the new size fits and uses more than three quarters of it. If a new block cannot be allocated,
// returns null, and the old block is freed nevertheless.
void *netbase_kmem_realloc(void *block, size_t size);
size_t netbase_kmem_size(const void *block); // returns the usable size in bytes; 0 if `block` is not allocated
void netbase_kmem_shrink();                  // releases unused pages
Allocator *netbase_kmem_allocator();

// Optional. Call before the first use. Sets the page size to (1 << shift) + 128 bytes; 0 means a shift of 16.
// `extraSizes` is a list of additional size classes that ends with 0. `directPages` has no effect, because all pages
// are allocated from the heap. Returns -1 if the shift is greater than 30.
int netbase_kmem_init(int shift, int directPages, const size_t *extraSizes);
void netbase_kmem_shutdown(); // frees all allocated blocks
// Adds a size class, unless one of this size exists. With `near`, a class that is up to an eighth larger also counts.
// Returns -1 if the size does not fit into a page.
int netbase_kmem_add_size(size_t size, int near);
void netbase_kmem_set_threshold(size_t bytes); // larger requests go to the heap; 0: no limit

// Call before the first use. Redirects the five functions of the table. Null restores them, and the address -1 selects
// the plain table. Returns -1 if the allocator is already in use, or if the table would redirect kmem to itself.
int netbase_kmem_install(const KmemTable *table);
// Returns the plain table, which uses the heap and stores the size before each block, or the table of kmem itself.
const KmemTable *netbase_kmem_table(int plain);

// Only the first 31 characters of the name are used. Returns null if the name is in use, or if the size is not less
// than the page size.
KmemCache *netbase_kmem_cache_create(const char *name, size_t size);
void netbase_kmem_cache_delete(KmemCache *cache);     // also frees its objects; does nothing for size classes
KmemCache *netbase_kmem_cache_find(const char *name); // size classes are called "kmem_8", "kmem_16", and so on
void *netbase_kmem_cache_alloc(KmemCache *cache);
void netbase_kmem_cache_free(KmemCache *cache, void *object);

// Returns the object size of a class, or -1 if `index` is out of range. Classes are in the order of their creation. In
// this and the following functions, output parameters may be null.
int netbase_kmem_cache_info(int index, int *inUse, int *allocations, int *releases, int *cached);
int netbase_kmem_page_info(int *inUse, int *handedOut, int *returned); // returns the page size
// Returns the number of bytes that are in use in size classes.
size_t netbase_kmem_usage(size_t *bytesInUse, size_t *pageMemory);
size_t netbase_kmem_waste(size_t objectSize, size_t pageSize);

NETBASE_END

} // namespace kivo::netbase
