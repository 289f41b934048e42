#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

// TCP and UDP over IPv4. All calls return what the system's do: -1 on failure, with the reason in errno (EWOULDBLOCK on
// a non-blocking socket, ECONNRESET if the peer is gone). No call raises a signal, and child processes do not inherit
// the sockets.
namespace platform {

using Socket = int;
inline constexpr Socket kNoSocket = -1;

struct SocketAddress {
    uint32_t host = 0; // the first of the four numbers is the highest byte
    uint16_t port = 0; // 0 lets Bind choose
};
inline constexpr uint32_t kAnyHost = 0;
inline constexpr uint32_t kThisHost = 0x7F000001; // 127.0.0.1: out of reach for other machines

enum class SocketType { Stream, Datagram };
enum class SocketOption {
    ReuseAddress,
    NoDelay,
    Linger, // seconds that CloseSocket waits for unsent bytes; -1 is off
    SendBufferSize,
    ReceiveBufferSize,
    PendingError, // of a connection that was started without waiting; reading it clears it
    KeepAlive,
    KeepAliveIdle,     // seconds of silence before the first probe
    KeepAliveInterval, // seconds between two probes
};
enum class SocketDirection { Receive, Send, Both };

Socket CreateSocket(SocketType type);
int Bind(Socket socket, const SocketAddress &address);
int Listen(Socket socket, int backlog);
// The new socket is non-blocking if the listening one is.
Socket Accept(Socket socket, SocketAddress *peer = nullptr);
int Connect(Socket socket, const SocketAddress &address);

int Send(Socket socket, const void *data, size_t size);
int Recv(Socket socket, void *buffer, size_t size); // 0: the peer has closed the connection
int SendTo(Socket socket, const void *data, size_t size, const SocketAddress &address);
int RecvFrom(Socket socket, void *buffer, size_t size, SocketAddress *sender = nullptr);

// Waits until one of the sockets can be read, can be written or has failed. Removes the others from the lists, and
// returns how many remain in all lists, which is 0 after a timeout.
int Select(std::vector<Socket> *read, std::vector<Socket> *write, std::vector<Socket> *failed,
           std::chrono::microseconds timeOut);

enum SocketEvent : int { kReadable = 1, kWritable = 2, kFailed = 4 };
struct WatchedSocket {
    Socket socket = kNoSocket;
    int wanted = 0;
    int found = 0; // the wanted events that have occurred
};
// Waits like Select, with a single list. Returns how many sockets have an event. Waits without limit if the time is
// negative. Fails if a socket is not open.
int Poll(std::span<WatchedSocket> sockets, int milliseconds);

int SetNonBlocking(Socket socket, bool nonBlocking);
int SetSockOpt(Socket socket, SocketOption option, int value);
int GetSockOpt(Socket socket, SocketOption option, int &value);
int GetSockName(Socket socket, SocketAddress &address);
int GetPeerName(Socket socket, SocketAddress &address);
int Shutdown(Socket socket, SocketDirection direction);
int CloseSocket(Socket socket);

// Returns the addresses of a host name, the preferred one first. Empty if there are none. May wait for a name server.
std::vector<uint32_t> LookUpHost(const std::string &name);
// Parses "10.0.0.1" and its shorter forms. Returns 0xFFFFFFFF for any other text.
uint32_t ParseHost(const std::string &dotted);
std::string OwnHostName(); // empty when the system does not tell

} // namespace platform
