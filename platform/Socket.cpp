#include "platform/Socket.h"

#include <fcntl.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

namespace platform {
namespace {

sockaddr_in ToSystem(const SocketAddress &address) {
    sockaddr_in system = {};
    system.sin_family = AF_INET;
    system.sin_port = htons(address.port);
    system.sin_addr.s_addr = htonl(address.host);
    return system;
}

// Calls with room for an address, and hands the address over when the call succeeds.
template <class Call>
int WithAddress(SocketAddress *out, Call call) {
    sockaddr_in system = {};
    socklen_t size = sizeof system;
    int result = int(TEMP_FAILURE_RETRY(call(reinterpret_cast<sockaddr *>(&system), &size)));
    if (result >= 0 && out) *out = {ntohl(system.sin_addr.s_addr), ntohs(system.sin_port)};
    return result;
}

struct OptionName {
    int level;
    int name;
};

OptionName NameOf(SocketOption option) {
    switch (option) {
    case SocketOption::ReuseAddress:
        return {SOL_SOCKET, SO_REUSEADDR};
    case SocketOption::NoDelay:
        return {IPPROTO_TCP, TCP_NODELAY};
    case SocketOption::Linger:
        return {SOL_SOCKET, SO_LINGER};
    case SocketOption::SendBufferSize:
        return {SOL_SOCKET, SO_SNDBUF};
    case SocketOption::ReceiveBufferSize:
        return {SOL_SOCKET, SO_RCVBUF};
    case SocketOption::PendingError:
        return {SOL_SOCKET, SO_ERROR};
    }
    return {-1, -1};
}

} // namespace

Socket CreateSocket(SocketType type) {
    return socket(AF_INET, (type == SocketType::Stream ? SOCK_STREAM : SOCK_DGRAM) | SOCK_CLOEXEC, 0);
}

int Bind(Socket socket, const SocketAddress &address) {
    sockaddr_in system = ToSystem(address);
    return bind(socket, reinterpret_cast<sockaddr *>(&system), sizeof system);
}

int Listen(Socket socket, int backlog) { return listen(socket, backlog); }

Socket Accept(Socket socket, SocketAddress *peer) {
    int inherited = fcntl(socket, F_GETFL) & O_NONBLOCK ? SOCK_NONBLOCK : 0;
    return WithAddress(peer, [&](sockaddr *address, socklen_t *size) {
        return accept4(socket, address, size, SOCK_CLOEXEC | inherited);
    });
}

int Connect(Socket socket, const SocketAddress &address) {
    sockaddr_in system = ToSystem(address);
    return connect(socket, reinterpret_cast<sockaddr *>(&system), sizeof system);
}

int Send(Socket socket, const void *data, size_t size) {
    return int(TEMP_FAILURE_RETRY(send(socket, data, size, MSG_NOSIGNAL)));
}

int Recv(Socket socket, void *buffer, size_t size) { return int(TEMP_FAILURE_RETRY(recv(socket, buffer, size, 0))); }

int SendTo(Socket socket, const void *data, size_t size, const SocketAddress &address) {
    sockaddr_in system = ToSystem(address);
    return int(TEMP_FAILURE_RETRY(
        sendto(socket, data, size, MSG_NOSIGNAL, reinterpret_cast<sockaddr *>(&system), sizeof system)));
}

int RecvFrom(Socket socket, void *buffer, size_t size, SocketAddress *sender) {
    return WithAddress(sender, [&](sockaddr *address, socklen_t *addressSize) {
        return recvfrom(socket, buffer, size, 0, address, addressSize);
    });
}

int Select(std::vector<Socket> *read, std::vector<Socket> *write, std::vector<Socket> *failed,
           std::chrono::microseconds timeOut) {
    struct List {
        std::vector<Socket> *sockets;
        short wanted;
        short events;
    };
    const List lists[] = {{read, POLLIN, POLLIN | POLLHUP | POLLERR},
                          {write, POLLOUT, POLLOUT | POLLERR},
                          {failed, POLLPRI, POLLPRI | POLLERR}};
    std::vector<pollfd> polled;
    for (const List &list : lists) {
        if (!list.sockets) continue;
        for (Socket socket : *list.sockets) polled.push_back({socket, list.wanted, 0});
    }
    timespec time = {.tv_sec = timeOut.count() / 1000000, .tv_nsec = timeOut.count() % 1000000 * 1000};
    int ready = ppoll(polled.data(), polled.size(), &time, nullptr);
    if (ready < 0) return ready;

    size_t next = 0, count = 0;
    for (const List &list : lists) {
        if (!list.sockets) continue;
        std::erase_if(*list.sockets, [&](Socket) { return !(polled[next++].revents & list.events); });
        count += list.sockets->size();
    }
    return int(count);
}

int SetNonBlocking(Socket socket, bool nonBlocking) {
    int flags = fcntl(socket, F_GETFL);
    return flags < 0 ? flags : fcntl(socket, F_SETFL, nonBlocking ? flags | O_NONBLOCK : flags & ~O_NONBLOCK);
}

int SetSockOpt(Socket socket, SocketOption option, int value) {
    auto [level, name] = NameOf(option);
    linger lingering = {.l_onoff = value >= 0, .l_linger = value};
    if (option == SocketOption::Linger) return setsockopt(socket, level, name, &lingering, sizeof lingering);
    return setsockopt(socket, level, name, &value, sizeof value);
}

int GetSockOpt(Socket socket, SocketOption option, int &value) {
    auto [level, name] = NameOf(option);
    linger lingering = {};
    socklen_t size = sizeof lingering;
    if (option != SocketOption::Linger) return getsockopt(socket, level, name, &value, &(size = sizeof value));
    int result = getsockopt(socket, level, name, &lingering, &size);
    if (result == 0) value = lingering.l_onoff ? lingering.l_linger : -1;
    return result;
}

int GetSockName(Socket socket, SocketAddress &address) {
    return WithAddress(&address, [&](sockaddr *system, socklen_t *size) { return getsockname(socket, system, size); });
}

int GetPeerName(Socket socket, SocketAddress &address) {
    return WithAddress(&address, [&](sockaddr *system, socklen_t *size) { return getpeername(socket, system, size); });
}

int Shutdown(Socket socket, SocketDirection direction) {
    switch (direction) {
    case SocketDirection::Receive:
        return shutdown(socket, SHUT_RD);
    case SocketDirection::Send:
        return shutdown(socket, SHUT_WR);
    case SocketDirection::Both:
        break;
    }
    return shutdown(socket, SHUT_RDWR);
}

int CloseSocket(Socket socket) { return close(socket); }

} // namespace platform
