#pragma once

#include "netbase/net/Address.h"

namespace kivo::netbase {

enum LinkState : int { kClosed, kConnecting, kConnected };
enum SocketEvents : int { kReadable = 1, kWritable = 2, kFailed = 4 };
enum SocketSwitch : int { kNonBlocking = 1, kReuseAddress = 2, kNoDelay = 3, kNoPush = 4 };

NETBASE_BEGIN

// These functions use the system's constants and return the system's results. If they fail, the reason is in errno.
// They never raise a signal.
int netbase_sock_create(int family, int type, int protocol);
int netbase_sock_close(int socket); // returns 0 if `socket` is negative
int netbase_sock_bind(int socket, const NetAddress *address);
int netbase_sock_listen(int socket, int backlog);
int netbase_sock_accept(int socket, NetAddress *peer);
int netbase_sock_connect(int socket, const NetAddress *address);
int netbase_sock_shutdown(int socket, int how);
int netbase_sock_local_name(int socket, NetAddress *address);
int netbase_sock_peer_name(int socket, NetAddress *address);
int netbase_sock_send(int socket, const void *data, int length, int flags);
int netbase_sock_recv(int socket, void *buffer, int length, int flags);
int netbase_sock_sendto(int socket, const void *data, int length, int flags, const NetAddress *address);
int netbase_sock_recvfrom(int socket, void *buffer, int length, int flags, NetAddress *address);
int netbase_sock_setopt(int socket, int level, int option, const void *value, int length);
int netbase_sock_getopt(int socket, int level, int option, void *value, int *length);
int netbase_sock_ioctl(int socket, unsigned long request, void *argument);
// If `buffer` is null, uses a static buffer that all threads share.
char *netbase_sock_error_text(int code, char *buffer, int size);

// Transfer data until everything is done or the socket would block, and return the number of bytes. Return -1 if the
// peer has closed the connection, and -(1000 + errno) after any other error.
int netbase_sock_send_all(int socket, const void *data, int length);
int netbase_sock_recv_all(int socket, void *buffer, int length);

// `kind` is a SocketSwitch. kNoPush is not supported and returns -1000.
int netbase_sock_option_on(int socket, int kind);
int netbase_sock_option_off(int socket, int kind);
// Always turns keep-alive on. If an argument is negative, the system's default times are used.
int netbase_sock_keepalive(int socket, int enable, int idleSeconds, int intervalSeconds);
// `sizes` are for receiving and for sending. 0 keeps the current size.
int netbase_sock_set_buffers(int socket, const int sizes[2]);

int netbase_sock_udp_open(int port, uint32_t ip,
                          int nonBlocking); // returns a socket; -1 if it cannot be created, -2 if it cannot be bound
int netbase_sock_pair(int sockets[2]);      // connected to each other over loopback

// Wait for SocketEvents. If `milliseconds` is negative, there is no time limit. Any file descriptor is supported,
// however large.
int netbase_sock_select_one(int socket, int events, int milliseconds); // returns the events that have occurred
int netbase_sock_wait(int socket, int events, int milliseconds);       // does the same
int netbase_sock_select_many(const int *sockets, const int *events, int *results, int count,
                             int milliseconds); // returns the number of sockets with events
// Does the same. If `workSpace` is null, returns the required size in bytes instead.
int netbase_sock_select_sets(const int *sockets, const int *events, int *results, int count, int milliseconds,
                             void *workSpace);

NETBASE_END

} // namespace kivo::netbase
