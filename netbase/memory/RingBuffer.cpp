#include "netbase/memory/RingBuffer.h"

#include "netbase/Inside.h"

namespace kivo::netbase {

static int PositionOf(const RingBuffer *ring, int offset) {
    return int((int64_t(ring->tail) + offset) % ring->capacity);
}

void netbase_ring_init(RingBuffer *ring, void *memory, int capacity) {
    *ring = {static_cast<char *>(memory), capacity, 0, 0};
}
int netbase_ring_size(const RingBuffer *ring) {
    return ring->head - ring->tail + (ring->head < ring->tail ? ring->capacity : 0);
}
int netbase_ring_space(const RingBuffer *ring) { return std::max(ring->capacity, 1) - 1 - netbase_ring_size(ring); }

int netbase_ring_peek_at(const RingBuffer *ring, int offset, void *out, int length) {
    if (offset < 0 || (length = std::min(length, netbase_ring_size(ring) - offset)) <= 0) return 0;
    if (char *bytes = static_cast<char *>(out)) {
        const int start = PositionOf(ring, offset), first = std::min(length, ring->capacity - start);
        std::copy_n(ring->data, length - first, std::copy_n(ring->data + start, first, bytes));
    }
    return length;
}

int netbase_ring_write_at(RingBuffer *ring, int offset, const void *data, int length) {
    if (offset < 0 || offset >= ring->capacity || (length = std::min(length, ring->capacity - 1 - offset)) <= 0)
        return 0;
    if (offset + length > netbase_ring_size(ring)) ring->head = PositionOf(ring, offset + length);
    if (const char *bytes = static_cast<const char *>(data)) {
        const int start = PositionOf(ring, offset), first = std::min(length, ring->capacity - start);
        std::copy_n(bytes, first, ring->data + start);
        std::copy_n(bytes + first, length - first, ring->data);
    }
    return length;
}

int netbase_ring_read(RingBuffer *ring, void *out, int length) {
    const int count = netbase_ring_peek(ring, out, length);
    if (count) ring->tail = PositionOf(ring, count);
    return count;
}

int netbase_ring_write(RingBuffer *ring, const void *data, int length) {
    return netbase_ring_write_at(ring, netbase_ring_size(ring), data, length);
}
int netbase_ring_peek(const RingBuffer *ring, void *out, int length) {
    return netbase_ring_peek_at(ring, 0, out, length);
}
int netbase_ring_drop(RingBuffer *ring, int length) { return netbase_ring_read(ring, nullptr, length); }

int netbase_ring_span(const RingBuffer *ring, void **data) {
    StoreResult(data, ring->data + ring->tail);
    return std::min(netbase_ring_size(ring), ring->capacity - ring->tail);
}

int netbase_ring_spans(const RingBuffer *ring, void **first, int *firstLength, void **second, int *secondLength) {
    const int size = netbase_ring_size(ring), length = netbase_ring_span(ring, first);
    StoreResult(firstLength, length);
    StoreResult(second, size > length ? ring->data : nullptr);
    StoreResult(secondLength, size - length);
    return size;
}

int netbase_ring_resize(RingBuffer *ring, void *memory, int capacity) {
    if (capacity <= netbase_ring_size(ring)) return -1;
    *ring = {static_cast<char *>(memory), capacity, netbase_ring_peek(ring, memory, capacity), 0};
    return 0;
}

} // namespace kivo::netbase
