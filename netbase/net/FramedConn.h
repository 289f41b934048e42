#pragma once

#include "netbase/memory/PageQueue.h"
#include "netbase/net/Sockets.h"

namespace kivo::netbase {

// A non-blocking TCP connection that transfers frames. Each frame starts with its length, whose format depends on
// `layout`:
//
//     0, 1   16 bits, little- or big-endian, including the size of the header
//     2, 3   32 bits, likewise
//     4, 5   8 bits
//     6-11   the same six formats, but only for the size of the payload
//     12     24 bits, little-endian, including the size of the header; followed by one byte for the sender's use
//
// If a length is greater than 64 MiB, or less than the header that it includes, the connection is closed. Not
// thread-safe.
struct FramedConn {
    struct Cipher {
        uint8_t box[256];
        int i, j; // -1: no key
    };
    uint32_t active_at; // time of the last frame; set by ConnHost
    int socket;
    int state; // a LinkState
    int32_t id;
    int32_t tag; // for the owner's use
    int error;   // -1 after an error, or if the peer has closed the connection
    int layout;
    Cipher send_cipher;
    Cipher recv_cipher;
    NetAddress local;
    PageQueue send_queue;
    PageQueue recv_queue;
};

NETBASE_BEGIN

// Functions return 0 unless noted otherwise.
int netbase_conn_init(FramedConn *conn, NodePool *pages, int layout); // an invalid `layout` becomes 0
int netbase_conn_destroy(FramedConn *conn);
// Both clear the queues and the keys.
int netbase_conn_attach(FramedConn *conn, int socket);
int netbase_conn_connect(FramedConn *conn, const NetAddress *address); // returns -2 if no socket can be created
// Frames that were already received can still be read.
int netbase_conn_close(FramedConn *conn);
int netbase_conn_state(const FramedConn *conn);
int netbase_conn_nodelay(FramedConn *conn, int on);
// Use RC4 for all data that is queued or received from now on, including the headers.
int netbase_conn_set_send_key(FramedConn *conn, const void *key, int length);
int netbase_conn_set_recv_key(FramedConn *conn, const void *key, int length);

int netbase_conn_process(FramedConn *conn); // calls the functions below that match the current state
int netbase_conn_poll_connect(FramedConn *conn);
int netbase_conn_flush(FramedConn *conn);
int netbase_conn_receive(FramedConn *conn);
// Processes the connection until a frame is complete (returns 1), the connection is closed (4), or the time is up (0).
// If `milliseconds` is 0 or less, there is no time limit.
int netbase_conn_wait_frame(FramedConn *conn, int milliseconds);

int netbase_conn_frame_size(FramedConn *conn); // includes the header; 0 if the frame is not complete yet
int netbase_conn_recv_frame(FramedConn *conn, void *buffer,
                            int size); // returns the number of bytes, and discards the rest; -1 if there is no frame
// Queue one frame. If its length does not fit into the header, return -1 and queue nothing.
int netbase_conn_send_frame(FramedConn *conn, const void *data, int length, int mark);
int netbase_conn_send_frames(FramedConn *conn, const void *const *buffers, const int *lengths, int count, int mark);

NETBASE_END

} // namespace kivo::netbase
