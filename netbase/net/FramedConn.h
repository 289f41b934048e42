#pragma once

#include "netbase/memory/PageQueue.h"
#include "netbase/net/Sockets.h"

namespace kivo::netbase {

// A TCP connection that never waits and carries frames, each behind its length. The layout says how that is written:
//
//     0, 1   16 bits, the lowest or the highest byte first; it counts the header too
//     2, 3   32 bits, likewise
//     4, 5   8 bits
//     6-11   the same six, counting only the payload
//     12     24 bits, the lowest byte first, that count the header too; then a byte that is the sender's mark
//
// A length above 64 MiB, or below the header that it counts, closes the connection. One thread at a time.
struct FramedConn {
    struct Cipher {
        uint8_t box[256];
        int i, j; // -1 without a key
    };
    uint32_t active_at; // the host's: when the last frame came
    int socket;
    int state; // a LinkState
    int32_t id;
    int32_t tag; // the owner's
    int error;   // -1 after a failure, or a close by the peer
    int layout;
    Cipher send_cipher;
    Cipher recv_cipher;
    NetAddress local;
    PageQueue send_queue;
    PageQueue recv_queue;
};

NETBASE_BEGIN

// Results are 0 unless said.
int netbase_conn_init(FramedConn *conn, NodePool *pages, int layout); // any other layout is 0
int netbase_conn_destroy(FramedConn *conn);
// Both begin with empty queues and without keys.
int netbase_conn_attach(FramedConn *conn, int socket);
int netbase_conn_connect(FramedConn *conn, const NetAddress *address); // -2 without a socket
int netbase_conn_close(FramedConn *conn);                              // the frames that have come can still be taken
int netbase_conn_state(const FramedConn *conn);
int netbase_conn_nodelay(FramedConn *conn, int on);
// RC4 over all that is queued, or received, from now on; headers too.
int netbase_conn_set_send_key(FramedConn *conn, const void *key, int length);
int netbase_conn_set_recv_key(FramedConn *conn, const void *key, int length);

int netbase_conn_process(FramedConn *conn); // whichever of the next three its state asks for
int netbase_conn_poll_connect(FramedConn *conn);
int netbase_conn_flush(FramedConn *conn);
int netbase_conn_receive(FramedConn *conn);
// Processes until a frame is there (1), the connection is closed (4) or the time is up (0). 0 or less is no limit.
int netbase_conn_wait_frame(FramedConn *conn, int milliseconds);

int netbase_conn_frame_size(FramedConn *conn); // with its header; 0 until it is all there
int netbase_conn_recv_frame(FramedConn *conn, void *buffer,
                            int size); // bytes of payload, the rest is dropped; -1 for no frame
// Queue one frame. -1, and nothing is queued, when the layout can't tell its length.
int netbase_conn_send_frame(FramedConn *conn, const void *data, int length, int mark);
int netbase_conn_send_frames(FramedConn *conn, const void *const *buffers, const int *lengths, int count, int mark);

NETBASE_END

} // namespace kivo::netbase
