#pragma once

#include "netbase/memory/Kmem.h"

namespace kivo::netbase {

// A resizable array of bytes. The capacity is a power of two, and at least 4. It is recomputed when the data outgrows
// it, and whenever the size decreases. Not thread-safe.
struct ByteVector {
    char *data; // null if empty
    size_t size;
    size_t capacity;
    Allocator *allocator;
};

// The same, but allocated with net_malloc. The capacity is at least 1.
struct ByteArray {
    char *data;
    size_t size;
    size_t capacity;
};

NETBASE_BEGIN

// Functions return 0. If there is not enough memory, they return -1 and change nothing. If `data` or `out` is null, no
// bytes are copied.
void netbase_vec_init(ByteVector *vector, Allocator *allocator);
void netbase_vec_destroy(ByteVector *vector);
ByteVector *netbase_vec_create(); // allocates the vector itself and its data in kmem
void netbase_vec_delete(ByteVector *vector);
int netbase_vec_resize(ByteVector *vector, size_t size);
int netbase_vec_push(ByteVector *vector, const void *data, size_t length);
size_t netbase_vec_pop(ByteVector *vector, void *out, size_t length); // returns how many bytes were removed
int netbase_vec_insert(ByteVector *vector, size_t position, const void *data, size_t length);
int netbase_vec_erase(ByteVector *vector, size_t position, size_t length);

void netbase_array_init(ByteArray *array);
void netbase_array_destroy(ByteArray *array);
int netbase_array_resize(ByteArray *array, size_t size);

NETBASE_END

} // namespace kivo::netbase
