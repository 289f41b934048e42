#pragma once

#include "netbase/memory/Kmem.h"

namespace kivo::netbase {

// Bytes that grow and shrink: the capacity is the smallest power of two, from 4, that held the size when it last
// outgrew the block or became smaller. One thread at a time.
struct ByteVector {
    char *data; // null while empty
    size_t size;
    size_t capacity;
    Allocator *allocator;
};

// The same over net_malloc, with capacities from 1.
struct ByteArray {
    char *data;
    size_t size;
    size_t capacity;
};

NETBASE_BEGIN

// 0, or -1 without memory; nothing has changed then. Null for `data` or `out` moves no bytes.
void netbase_vec_init(ByteVector *vector, Allocator *allocator);
void netbase_vec_destroy(ByteVector *vector);
ByteVector *netbase_vec_create(); // all of it in kmem
void netbase_vec_delete(ByteVector *vector);
int netbase_vec_resize(ByteVector *vector, size_t size);
int netbase_vec_push(ByteVector *vector, const void *data, size_t length);
size_t netbase_vec_pop(ByteVector *vector, void *out, size_t length); // how many there were
int netbase_vec_insert(ByteVector *vector, size_t position, const void *data, size_t length);
int netbase_vec_erase(ByteVector *vector, size_t position, size_t length);

void netbase_array_init(ByteArray *array);
void netbase_array_destroy(ByteArray *array);
int netbase_array_resize(ByteArray *array, size_t size);

NETBASE_END

} // namespace kivo::netbase
