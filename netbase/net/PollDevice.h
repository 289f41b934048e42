#pragma once

#include "netbase/net/Sockets.h"

namespace kivo::netbase {

// Watches up to 64 sockets for SocketEvents. One thread at a time.
struct PollDevice;

NETBASE_BEGIN

// Before all else. There is one driver, whose id is 1; 0 takes the best. 0; 1 when it was done before; -1 for no such
// id.
int netbase_poll_init(int driver);
int netbase_poll_quit();

int netbase_poll_create(PollDevice **device, int parameter); // -1 before poll_init; -2 without memory
int netbase_poll_destroy(PollDevice *device);
int netbase_poll_add(PollDevice *device, int socket, int events, void *user); // -1 when it is full
int netbase_poll_set(PollDevice *device, int socket, int events);             // -1 for a socket that it does not have
int netbase_poll_del(PollDevice *device, int socket);        // for such a one -2, or -1 when it never had one so high
int netbase_poll_wait(PollDevice *device, int milliseconds); // how many events have come; -1 when the wait has failed
// The next socket with events of the last wait that are still wanted, the lowest first. 0; -1 after the last.
int netbase_poll_event(PollDevice *device, int *socket, int *events, void **user);

NETBASE_END

} // namespace kivo::netbase
