#pragma once

#include "platform/Socket.h"

// Socket calls for a library that passes on the constants of its callers: address families, flags, levels and requests
// are the system's own values. Results and errno are as in Socket.h.
namespace platform::raw {

Socket CreateSocket(int family, int type, int protocol);
// Without an address, these work like the system's send() and recv().
int Send(Socket socket, const void *data, size_t size, int flags, const SocketAddress *receiver = nullptr);
int Recv(Socket socket, void *buffer, size_t size, int flags, SocketAddress *sender = nullptr);
int SetOption(Socket socket, int level, int name, const void *value, int size);
int GetOption(Socket socket, int level, int name, void *value, int *size);
int Control(Socket socket, unsigned long request, void *argument);

} // namespace platform::raw
