#pragma once

#include "netbase/memory/PageQueue.h"
#include "netbase/net/Sockets.h"

namespace kivo::netbase {

// Functions that TcpStream and FramedConn share. For the library's own source files.

// Sends data until the queue is empty or the socket would block. Returns false if the socket has failed.
inline bool SendQueued(int socket, PageQueue &queue) {
    void *bytes;
    while (const int size = netbase_pq_first(&queue, &bytes)) {
        const int sent = netbase_sock_send_all(socket, bytes, size);
        netbase_pq_drop(&queue, sent);
        if (sent < size) return sent >= 0;
    }
    return true;
}

// Starts a connection on this socket, with empty queues.
template <class Connection>
void Adopt(Connection &connection, int socket, int state) {
    netbase_pq_clear(&connection.send_queue);
    netbase_pq_clear(&connection.recv_queue);
    netbase_sock_option_on(socket, kNonBlocking);
    netbase_sock_option_on(socket, kReuseAddress);
    connection.socket = socket;
    connection.state = state;
    connection.error = 0;
}

} // namespace kivo::netbase
