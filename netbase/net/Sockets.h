#pragma once

#include "netbase/net/Address.h"

namespace kivo::netbase {

enum LinkState : int { kClosed, kConnecting, kConnected };
enum SocketEvents : int { kReadable = 1, kWritable = 2, kFailed = 4 };
enum SocketSwitch : int { kNonBlocking = 1, kReuseAddress = 2, kNoDelay = 3, kNoPush = 4 };

NETBASE_BEGIN

// These take the system's numbers and answer as it does, with the reason of a failure in errno. None raises a signal.
int netbase_sock_create(int family, int type, int protocol);
int netbase_sock_close(int socket); // 0 for a negative one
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
char *netbase_sock_error_text(int code, char *buffer, int size); // without a buffer, into one that all threads share

// Until all is moved or the socket would wait: how many bytes that were; -1 when the peer has closed; else
// -(1000 + errno).
int netbase_sock_send_all(int socket, const void *data, int length);
int netbase_sock_recv_all(int socket, void *buffer, int length);

// A SocketSwitch. There is no kNoPush: -1000.
int netbase_sock_option_on(int socket, int kind);
int netbase_sock_option_off(int socket, int kind);
// Always switches the probes on. With a negative argument their times stay the system's.
int netbase_sock_keepalive(int socket, int enable, int idleSeconds, int intervalSeconds);
int netbase_sock_set_buffers(int socket, const int sizes[2]); // for receiving, for sending; 0 leaves one alone

int netbase_sock_udp_open(int port, uint32_t ip,
                          int nonBlocking); // the socket; -1 when there is none, -2 when it can't be bound
int netbase_sock_pair(int sockets[2]);      // connected to each other over loopback

// Waits for SocketEvents, without a limit for a negative time. Any descriptor will do, however high.
int netbase_sock_select_one(int socket, int events, int milliseconds); // those that have come
int netbase_sock_wait(int socket, int events, int milliseconds);       // the same
int netbase_sock_select_many(const int *sockets, const int *events, int *results, int count,
                             int milliseconds); // how many have one
// The same; without a work space, its size in bytes.
int netbase_sock_select_sets(const int *sockets, const int *events, int *results, int count, int milliseconds,
                             void *workSpace);

NETBASE_END

} // namespace kivo::netbase
