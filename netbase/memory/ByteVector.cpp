/*
 * Implements two growable byte buffers that share one reallocation step. Size changes of a
 * ByteVector go through netbase_vec_resize, which chooses the capacity and lets MoveToBlock swap
 * the block. Insertion resizes first and then opens the gap, while removal moves or copies bytes
 * before it shrinks, because shrinking may free the old block. A ByteArray has no allocator field,
 * so its resize builds a temporary one.
 */
#include "netbase/memory/ByteVector.h"

#include "netbase/Inside.h"

#include <bit>
#include <cstring>

namespace kivo::netbase {

// Two sizes up to this limit can be added without wrapping, and std::bit_ceil of the sum can still
// be represented.
constexpr size_t kMaxSize = size_t(1) << 62;

// Allocates the new block before it frees the old one, so a failure leaves the buffer unchanged.
template <class Bytes>
static int MoveToBlock(Bytes &bytes, size_t size, size_t capacity, Allocator *allocator) {
    if (capacity != bytes.capacity) {
        char *block = capacity ? static_cast<char *>(Allocate(allocator, capacity)) : nullptr;
        if (capacity && !block) return -1;
        std::copy_n(bytes.data, std::min(bytes.size, size), block);
        Free(allocator, bytes.data);
        bytes.data = block;
        bytes.capacity = capacity;
    }
    bytes.size = size;
    return 0;
}

// If there is not enough memory for a smaller block, keeps the old one.
static void ShrinkBy(ByteVector *vector, size_t length) {
    if (netbase_vec_resize(vector, vector->size - length) != 0) vector->size -= length;
}

void netbase_vec_init(ByteVector *vector, Allocator *allocator) { *vector = {.allocator = allocator}; }

// Clears the allocator too. If the vector is reused without netbase_vec_init, its memory comes
// from the heap.
void netbase_vec_destroy(ByteVector *vector) {
    Free(vector->allocator, vector->data);
    *vector = {};
}

ByteVector *netbase_vec_create() {
    auto *vector = New<ByteVector>();
    if (vector) netbase_vec_init(vector, netbase_kmem_allocator());
    return vector;
}

void netbase_vec_delete(ByteVector *vector) {
    if (vector) netbase_vec_destroy(vector);
    Delete(vector);
}

int netbase_vec_resize(ByteVector *vector, size_t size) {
    if (size > kMaxSize) return -1;
    const bool stays = size >= vector->size && size <= vector->capacity;
    // With size 9 and capacity 16, a resize to 12 keeps the block, 17 moves to 32 bytes, and 5
    // moves to 8.
    const size_t capacity = size == 0 ? 0 : stays ? vector->capacity : std::bit_ceil(std::max<size_t>(size, 4));
    return MoveToBlock(*vector, size, capacity, vector->allocator);
}

int netbase_vec_push(ByteVector *vector, const void *data, size_t length) {
    return netbase_vec_insert(vector, vector->size, data, length);
}

size_t netbase_vec_pop(ByteVector *vector, void *out, size_t length) {
    length = std::min(length, vector->size);
    if (out) std::copy_n(vector->data + vector->size - length, length, static_cast<char *>(out));
    ShrinkBy(vector, length);
    return length;
}

// A position equal to the size appends. The data must not lie in the vector itself, because the
// resize may free the old block before the copy. With null data, the gap keeps unspecified bytes
// that the caller has to fill.
int netbase_vec_insert(ByteVector *vector, size_t position, const void *data, size_t length) {
    const size_t end = vector->size;
    if (position > end || length > kMaxSize || netbase_vec_resize(vector, end + length) != 0) return -1;
    if (length == 0) return 0;
    std::memmove(vector->data + position + length, vector->data + position, end - position);
    if (data) std::memcpy(vector->data + position, data, length);
    return 0;
}

int netbase_vec_erase(ByteVector *vector, size_t position, size_t length) {
    if (position >= vector->size) return 0;
    length = std::min(length, vector->size - position);
    std::memmove(vector->data + position, vector->data + position + length, vector->size - position - length);
    ShrinkBy(vector, length);
    return 0;
}

void netbase_array_init(ByteArray *array) { *array = {}; }

void netbase_array_destroy(ByteArray *array) {
    if (array->data) netbase_net_free(array->data);
    *array = {};
}

int netbase_array_resize(ByteArray *array, size_t size) {
    if (!array || size > kMaxSize) return -1;
    Allocator allocator = {[](Allocator *, size_t bytes) { return netbase_net_malloc(bytes); },
                           [](Allocator *, void *block) { netbase_net_free(block); }};
    const bool stays = size > array->size && size <= array->capacity;
    // Size 0 still leaves a block of one byte, because std::bit_ceil(0) is 1.
    return MoveToBlock(*array, size, stays ? array->capacity : std::bit_ceil(size), &allocator);
}

} // namespace kivo::netbase
