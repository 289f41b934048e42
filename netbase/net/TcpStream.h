#pragma once

#include "netbase/memory/PageQueue.h"
#include "netbase/net/Proxy.h"
#include "netbase/net/Sockets.h"
#include "netbase/text/Value.h"

namespace kivo::netbase {

// A non-blocking TCP connection with a queue for each direction. Data is only transferred during calls of these
// functions. Not thread-safe.
struct TcpStream {
    int state; // a LinkState; the proxy handshake is part of kConnecting
    int socket;
    char *recv_buffer;
    int recv_buffer_size;
    int unlimited;
    int error;         // -1 if the peer has closed the connection, or the socket has failed
    int64_t limit;     // bytes that limited reads may still return; -1 after the limit was reached
    uint64_t received; // number of bytes passed to readers
    int64_t connected_at;
    int proxy_type;
    char *proxy_user;
    char *proxy_password;
    ProxyState proxy;
    NetAddress proxy_address;
    NetAddress peer_address;
    PageQueue send_queue;
    PageQueue recv_queue;
};

NETBASE_BEGIN

TcpStream *netbase_tcp_create(NodePool *pages);
void netbase_tcp_destroy(TcpStream *stream);
// Only affects later connections. If `type` is 0 or `address` is null, no proxy is used. Returns 0, or -1 or -2 if
// there is not enough memory for the user or password.
int netbase_tcp_set_proxy(TcpStream *stream, int type, const NetAddress *address, const char *user,
                          const char *password);
// Sets the maximum size of one receive. Returns -1 if there is not enough memory.
int netbase_tcp_set_buffer(TcpStream *stream, int size);
// Returns 0, -1 if there is not enough memory, or -2 if no socket can be created.
int netbase_tcp_connect(TcpStream *stream, const NetAddress *target);
int netbase_tcp_attach(TcpStream *stream, int socket); // `socket` must be connected; the stream takes ownership of it
void netbase_tcp_close(TcpStream *stream);
int netbase_tcp_socket(const TcpStream *stream);

// Each of these functions only has an effect in the matching state. They return 0, or -1 if the stream was closed
// because of an error.
int netbase_tcp_step(TcpStream *stream);   // continues to connect
int netbase_tcp_flush(TcpStream *stream);  // sends queued data
int netbase_tcp_pull(TcpStream *stream);   // receives once
int netbase_tcp_update(TcpStream *stream); // calls step or flush; returns -2 if the stream is closed
int netbase_tcp_poll(TcpStream *stream, int events, int milliseconds);

int netbase_tcp_send(TcpStream *stream, const void *data,
                     int length); // queues the data; returns -1 if closed, or if there is not enough memory
int netbase_tcp_pending(const TcpStream *stream);

// Data that was received before the connection was closed can still be read.
int netbase_tcp_recv(TcpStream *stream, void *buffer, int length); // returns the number of bytes; -1 if closed
int netbase_tcp_read_byte(TcpStream *stream);                      // returns -1 if there is no data yet; -3 if closed
// Appends to `line`. Returns -2 at a line feed, -1 if there is none yet, and -3 if closed.
int netbase_tcp_read_line(TcpStream *stream, Value *line);
void netbase_tcp_set_limit(TcpStream *stream, int64_t limit); // negative: no limit
// Returns the number of bytes, -1 if there is no data yet, or -2 if the limit is reached. After the connection is
// closed, returns 0 once, and then -3.
int netbase_tcp_read_limited(TcpStream *stream, void *buffer, int length);

NETBASE_END

// For the library's own source files. Like netbase_tcp_read_line, but also returns -1 if the line has reached
// `maxSize`.
int ReadLine(TcpStream *stream, Value *line, int maxSize);

} // namespace kivo::netbase
