#pragma once

#include "netbase/Api.h"

namespace kivo::netbase {

// A ring buffer in memory of the caller. One byte always remains unused. Not thread-safe.
struct RingBuffer {
    char *data;
    int capacity;
    int head; // position of the next write
    int tail; // position of the next read
};

NETBASE_BEGIN

void netbase_ring_init(RingBuffer *ring, void *memory, int capacity);
int netbase_ring_size(const RingBuffer *ring);
int netbase_ring_space(const RingBuffer *ring);

// These return the number of bytes that were processed. If `data` or `out` is null, no bytes are copied, but everything
// else happens.
int netbase_ring_write(RingBuffer *ring, const void *data, int length);
int netbase_ring_read(RingBuffer *ring, void *out, int length);
int netbase_ring_peek(const RingBuffer *ring, void *out, int length);
int netbase_ring_drop(RingBuffer *ring, int length);
// `offset` is relative to the next byte to read. A write beyond the last readable byte makes everything up to the end
// of the write readable.
int netbase_ring_peek_at(const RingBuffer *ring, int offset, void *out, int length);
int netbase_ring_write_at(RingBuffer *ring, int offset, const void *data, int length);

// Return pointers to the readable bytes. netbase_ring_span only covers the part up to the end of the memory;
// netbase_ring_spans returns both parts.
int netbase_ring_span(const RingBuffer *ring, void **data);
int netbase_ring_spans(const RingBuffer *ring, void **first, int *firstLength, void **second, int *secondLength);
// Moves the data to the start of another memory block. Returns -1 if it does not fit.
int netbase_ring_resize(RingBuffer *ring, void *memory, int capacity);

NETBASE_END

} // namespace kivo::netbase
