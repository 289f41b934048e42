#pragma once

#include "netbase/memory/PageQueue.h"
#include "netbase/net/Proxy.h"
#include "netbase/net/Sockets.h"
#include "netbase/text/Value.h"

namespace kivo::netbase {

// A TCP connection that never waits, with a queue for each direction. Nothing happens between its owner's calls. One
// thread at a time.
struct TcpStream {
    int state; // a LinkState; the handshake with a proxy is part of connecting
    int socket;
    char *recv_buffer;
    int recv_buffer_size;
    int unlimited;
    int error;         // -1 after the peer has closed or the socket has failed
    int64_t limit;     // what limited reads may still take; -1 when that is used up
    uint64_t received; // bytes handed to readers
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
// For the next connect; a type of 0 or no address is none. 0; -1 or -2 without memory for user or password.
int netbase_tcp_set_proxy(TcpStream *stream, int type, const NetAddress *address, const char *user,
                          const char *password);
int netbase_tcp_set_buffer(TcpStream *stream, int size); // the most that one receive takes; -1 without memory
// 0; -1 without memory; -2 without a socket.
int netbase_tcp_connect(TcpStream *stream, const NetAddress *target);
int netbase_tcp_attach(TcpStream *stream, int socket); // one that is connected; the stream closes it
void netbase_tcp_close(TcpStream *stream);
int netbase_tcp_socket(const TcpStream *stream);

// Each does its work in its own state only, and answers 0, or -1 when that has closed the stream.
int netbase_tcp_step(TcpStream *stream);   // connecting
int netbase_tcp_flush(TcpStream *stream);  // sends what is queued
int netbase_tcp_pull(TcpStream *stream);   // receives once
int netbase_tcp_update(TcpStream *stream); // steps or flushes; -2 when it is closed
int netbase_tcp_poll(TcpStream *stream, int events, int milliseconds);

int netbase_tcp_send(TcpStream *stream, const void *data,
                     int length); // queues; -1 when it is closed, or without memory
int netbase_tcp_pending(const TcpStream *stream);

// What has come before a close is still delivered.
int netbase_tcp_recv(TcpStream *stream, void *buffer, int length); // how many bytes; -1 when it is closed
int netbase_tcp_read_byte(TcpStream *stream);                      // -1: none yet; -3: closed
int netbase_tcp_read_line(TcpStream *stream, Value *line);    // appends. -2: up to a line feed; -1: not yet; -3: closed
void netbase_tcp_set_limit(TcpStream *stream, int64_t limit); // a negative one is none
// How many bytes; -1: none yet; -2: the limit is reached. A close answers 0 once, and -3 from then on.
int netbase_tcp_read_limited(TcpStream *stream, void *buffer, int length);

NETBASE_END

// For the library's own files: as tcp_read_line, but -1 also once the line has that size.
int ReadLine(TcpStream *stream, Value *line, int maxSize);

} // namespace kivo::netbase
