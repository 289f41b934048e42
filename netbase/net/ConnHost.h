#pragma once

#include "netbase/net/FramedConn.h"

namespace kivo::netbase {

// The data of an event is the peer's NetAddress, the payload (limited to 64 KiB), or a 32-bit code. Frames without a
// payload cause no event. They only prevent the connection from being idle.
enum HostEvent : int { kNewConnection, kFrame, kConnectionClosed };

// Listens on all addresses of the machine. Reports new connections, frames, and closed connections as events in one
// queue. The id of a connection is not reused before 32766 more connections. Not thread-safe.
struct ConnHost {
    NodePool *conns;
    NodePool *pages;
    PageQueue events;
    int count;
    int listener;
    int port;
    int listening;
    int generation;  // upper half of the next id
    int event_limit; // if more bytes of events are queued, connections are not read
    int layout;
    int idle_limit; // connections without a frame for this long are closed; in milliseconds
    int owns_pages;
};

NETBASE_BEGIN

// Functions return 0 unless noted otherwise, and -1 if there is no connection with this id.
int netbase_host_init(ConnHost *host, NodePool *pages,
                      int layout); // creates a pool if `pages` is null; returns -1 if there is not enough memory
int netbase_host_destroy(ConnHost *host);
int netbase_host_listen(ConnHost *host,
                        int port);        // 0: any free port; returns -1, -2, or -3 if create, bind, or listen fails
int netbase_host_stop(ConnHost *host);    // closes all connections, and discards the events
int netbase_host_process(ConnHost *host); // never waits

// Returns the number of bytes copied to `buffer`, and discards the rest of the data. If there is no event, returns -1
// and sets `kind` to -1.
int netbase_host_read_event(ConnHost *host, int *kind, int32_t *id, int32_t *tag, void *buffer, int size);
int netbase_host_post(ConnHost *host, int kind, int32_t id, int32_t tag, const void *data,
                      int length); // returns -1 if there is not enough memory

int netbase_host_send(ConnHost *host, int32_t id, const void *data, int length);
int netbase_host_close(ConnHost *host, int32_t id, int32_t code);
int32_t netbase_host_get_tag(const ConnHost *host, int32_t id);
int netbase_host_set_tag(ConnHost *host, int32_t id, int32_t tag);
int netbase_host_nodelay(ConnHost *host, int32_t id, int on);
FramedConn *netbase_host_conn(const ConnHost *host, int32_t id);
// Iterate over the connections, starting with the newest. Return -1 at the end.
int32_t netbase_host_first(const ConnHost *host);
int32_t netbase_host_next(const ConnHost *host, int32_t id);

NETBASE_END

} // namespace kivo::netbase
