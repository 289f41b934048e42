#pragma once

#include "netbase/net/Sockets.h"

namespace kivo::netbase {

// Watches up to 64 sockets for SocketEvents. Not thread-safe.
struct PollDevice;

NETBASE_BEGIN

// Call first. The only driver has the id 1; 0 selects the best one. Returns 0, 1 if it was already called, or -1 if
// there is no such driver.
int netbase_poll_init(int driver);
int netbase_poll_quit();

// Returns -1 before netbase_poll_init, and -2 if there is not enough memory.
int netbase_poll_create(PollDevice **device, int parameter);
int netbase_poll_destroy(PollDevice *device);
int netbase_poll_add(PollDevice *device, int socket, int events, void *user); // returns -1 if the device is full
// Returns -1 if the device does not contain the socket.
int netbase_poll_set(PollDevice *device, int socket, int events);
// Returns -2 if the device does not contain the socket, and -1 if `socket` is greater than any that it ever contained.
int netbase_poll_del(PollDevice *device, int socket);
int netbase_poll_wait(PollDevice *device, int milliseconds); // returns the number of events; -1 after an error
// Returns the next socket with events from the last wait, in ascending order. Skips events that are not requested
// anymore. Returns 0, or -1 after the last socket.
int netbase_poll_event(PollDevice *device, int *socket, int *events, void **user);

NETBASE_END

} // namespace kivo::netbase
