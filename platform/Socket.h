#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

// TCP and UDP over IPv4. Every call answers as the system does: -1 for a failure, with the reason in errno (EWOULDBLOCK
// on a socket that does not wait, ECONNRESET when the peer is gone). No call raises a signal, and no socket is passed
// on to started programs.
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
// The new socket waits or does not wait as the listening one does.
Socket Accept(Socket socket, SocketAddress *peer = nullptr);
int Connect(Socket socket, const SocketAddress &address);

int Send(Socket socket, const void *data, size_t size);
int Recv(Socket socket, void *buffer, size_t size); // 0: the peer has closed the connection
int SendTo(Socket socket, const void *data, size_t size, const SocketAddress &address);
int RecvFrom(Socket socket, void *buffer, size_t size, SocketAddress *sender = nullptr);

// Waits until one of the sockets can be read, can be written or has failed; each list keeps those that can. Returns how
// many that are over all lists, 0 when the time ran out.
int Select(std::vector<Socket> *read, std::vector<Socket> *write, std::vector<Socket> *failed,
           std::chrono::microseconds timeOut);

enum SocketEvent : int { kReadable = 1, kWritable = 2, kFailed = 4 };
struct WatchedSocket {
    Socket socket = kNoSocket;
    int wanted = 0;
    int found = 0; // those of the wanted events that have come
};
// The same wait over one list. Returns how many sockets have an event. A negative time is no limit; a socket that is
// not open fails the call.
int Poll(std::span<WatchedSocket> sockets, int milliseconds);

int SetNonBlocking(Socket socket, bool nonBlocking);
int SetSockOpt(Socket socket, SocketOption option, int value);
int GetSockOpt(Socket socket, SocketOption option, int &value);
int GetSockName(Socket socket, SocketAddress &address);
int GetPeerName(Socket socket, SocketAddress &address);
int Shutdown(Socket socket, SocketDirection direction);
int CloseSocket(Socket socket);

// The addresses of a name, the preferred one first; none when it has none. May wait for a name server.
std::vector<uint32_t> LookUpHost(const std::string &name);
// "10.0.0.1" and its shorter forms; all ones for a text that is none.
uint32_t ParseHost(const std::string &dotted);
std::string OwnHostName(); // empty when the system does not tell

} // namespace platform
