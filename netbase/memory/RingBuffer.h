#pragma once

#include "netbase/Api.h"

namespace kivo::netbase {

// A ring over the caller's memory, of which one byte always stays free. One thread at a time.
struct RingBuffer {
    char *data;
    int capacity;
    int head; // where the next byte is written
    int tail; // where the next is read
};

NETBASE_BEGIN

void netbase_ring_init(RingBuffer *ring, void *memory, int capacity);
int netbase_ring_size(const RingBuffer *ring);
int netbase_ring_space(const RingBuffer *ring);

// Each answers how many bytes it has covered. Null for `data` or `out` moves none, and does all else.
int netbase_ring_write(RingBuffer *ring, const void *data, int length);
int netbase_ring_read(RingBuffer *ring, void *out, int length);
int netbase_ring_peek(const RingBuffer *ring, void *out, int length);
int netbase_ring_drop(RingBuffer *ring, int length);
// Offsets count from the next byte to be read. A write beyond the last byte makes all up to its end readable.
int netbase_ring_peek_at(const RingBuffer *ring, int offset, void *out, int length);
int netbase_ring_write_at(RingBuffer *ring, int offset, const void *data, int length);

// The readable bytes in place: up to the end of the memory; or all of them, in two pieces.
int netbase_ring_span(const RingBuffer *ring, void **data);
int netbase_ring_spans(const RingBuffer *ring, void **first, int *firstLength, void **second, int *secondLength);
// Moves the bytes to the start of other memory. -1 when they do not fit.
int netbase_ring_resize(RingBuffer *ring, void *memory, int capacity);

NETBASE_END

} // namespace kivo::netbase
