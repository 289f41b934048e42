#pragma once

#include "netbase/net/FramedConn.h"

namespace kivo::netbase {

// With the peer's NetAddress; with the payload, of which 64 KiB are kept; with a code of 32 bits. A frame without a
// payload is no event: it only keeps its connection from being idle.
enum HostEvent : int { kNewConnection, kFrame, kConnectionClosed };

// Listens on all addresses of the machine, and tells what its framed connections do as events in one queue. An id names
// a connection until 32766 more have come. One thread at a time.
struct ConnHost {
    NodePool *conns;
    NodePool *pages;
    PageQueue events;
    int count;
    int listener;
    int port;
    int listening;
    int generation;  // the upper half of the next id
    int event_limit; // bytes of events above which no connection is read
    int layout;
    int idle_limit; // milliseconds without a frame after which a connection is closed
    int owns_pages;
};

NETBASE_BEGIN

// Results are 0 unless said, and -1 for an id that names no connection.
int netbase_host_init(ConnHost *host, NodePool *pages,
                      int layout); // without a pool it makes its own; -1 without memory
int netbase_host_destroy(ConnHost *host);
int netbase_host_listen(ConnHost *host,
                        int port);        // 0 lets the system choose. -1: no socket; -2: not bound; -3: not listening
int netbase_host_stop(ConnHost *host);    // closes everything, and forgets the events
int netbase_host_process(ConnHost *host); // never waits

// How many bytes of its data were copied; the rest is dropped. -1, also as the kind, when there is no event.
int netbase_host_read_event(ConnHost *host, int *kind, int32_t *id, int32_t *tag, void *buffer, int size);
int netbase_host_post(ConnHost *host, int kind, int32_t id, int32_t tag, const void *data,
                      int length); // -1 without memory

int netbase_host_send(ConnHost *host, int32_t id, const void *data, int length);
int netbase_host_close(ConnHost *host, int32_t id, int32_t code);
int32_t netbase_host_get_tag(const ConnHost *host, int32_t id);
int netbase_host_set_tag(ConnHost *host, int32_t id, int32_t tag);
int netbase_host_nodelay(ConnHost *host, int32_t id, int on);
FramedConn *netbase_host_conn(const ConnHost *host, int32_t id);
// The newest first; -1 at the end.
int32_t netbase_host_first(const ConnHost *host);
int32_t netbase_host_next(const ConnHost *host, int32_t id);

NETBASE_END

} // namespace kivo::netbase
