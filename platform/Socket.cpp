#include "platform/Socket.h"

#include "platform/SocketCalls.h"

#include <algorithm>
#include <arpa/inet.h>
#include <fcntl.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/ioctl.h>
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

// Makes a system call that returns an address, and converts the address if the call succeeds.
template <class Call>
int WithAddress(SocketAddress *out, Call call) {
    sockaddr_in system = {};
    socklen_t size = sizeof system;
    int result = int(TEMP_FAILURE_RETRY(call(reinterpret_cast<sockaddr *>(&system), &size)));
    if (result >= 0 && out) *out = {ntohl(system.sin_addr.s_addr), ntohs(system.sin_port)};
    return result;
}

// What to request from poll() for an event, and which of its results count as that event.
struct PollBits {
    SocketEvent event;
    short wanted;
    short events;
};
constexpr PollBits kPollBits[] = {{kReadable, POLLIN, POLLIN | POLLHUP | POLLERR},
                                  {kWritable, POLLOUT, POLLOUT | POLLERR},
                                  {kFailed, POLLPRI, POLLPRI | POLLERR}};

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
    case SocketOption::KeepAlive:
        return {SOL_SOCKET, SO_KEEPALIVE};
    case SocketOption::KeepAliveIdle:
        return {IPPROTO_TCP, TCP_KEEPIDLE};
    case SocketOption::KeepAliveInterval:
        return {IPPROTO_TCP, TCP_KEEPINTVL};
    }
    return {-1, -1};
}

} // namespace

Socket CreateSocket(SocketType type) {
    return raw::CreateSocket(AF_INET, type == SocketType::Stream ? SOCK_STREAM : SOCK_DGRAM, 0);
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

int Send(Socket socket, const void *data, size_t size) { return raw::Send(socket, data, size, 0); }
int Recv(Socket socket, void *buffer, size_t size) { return raw::Recv(socket, buffer, size, 0); }

int SendTo(Socket socket, const void *data, size_t size, const SocketAddress &address) {
    return raw::Send(socket, data, size, 0, &address);
}

int RecvFrom(Socket socket, void *buffer, size_t size, SocketAddress *sender) {
    return raw::Recv(socket, buffer, size, 0, sender);
}

int Select(std::vector<Socket> *read, std::vector<Socket> *write, std::vector<Socket> *failed,
           std::chrono::microseconds timeOut) {
    struct List : PollBits {
        std::vector<Socket> *sockets;
    };
    const List lists[] = {{kPollBits[0], read}, {kPollBits[1], write}, {kPollBits[2], failed}};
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

int Poll(std::span<WatchedSocket> sockets, int milliseconds) {
    std::vector<pollfd> polled;
    for (WatchedSocket &watched : sockets) {
        watched.found = 0;
        pollfd &entry = polled.emplace_back(pollfd{watched.socket, 0, 0});
        for (const PollBits &bits : kPollBits) entry.events |= watched.wanted & bits.event ? bits.wanted : 0;
    }
    if (poll(polled.data(), polled.size(), milliseconds) < 0) return errno == EINTR ? 0 : -1;
    int count = 0;
    for (size_t i = 0; i < sockets.size(); ++i) {
        if (polled[i].revents & POLLNVAL) {
            errno = EBADF;
            return -1;
        }
        for (const PollBits &bits : kPollBits)
            if (polled[i].revents & bits.events) sockets[i].found |= sockets[i].wanted & bits.event;
        count += sockets[i].found != 0;
    }
    return count;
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

std::vector<uint32_t> LookUpHost(const std::string &name) {
    const addrinfo wanted = {.ai_family = AF_INET, .ai_socktype = SOCK_STREAM};
    addrinfo *first = nullptr;
    if (getaddrinfo(name.c_str(), nullptr, &wanted, &first) != 0) return {};
    std::vector<uint32_t> hosts;
    for (const addrinfo *entry = first; entry; entry = entry->ai_next) {
        const uint32_t host = ntohl(reinterpret_cast<const sockaddr_in *>(entry->ai_addr)->sin_addr.s_addr);
        if (std::ranges::find(hosts, host) == hosts.end()) hosts.push_back(host);
    }
    freeaddrinfo(first);
    return hosts;
}

uint32_t ParseHost(const std::string &dotted) { return ntohl(inet_addr(dotted.c_str())); }

std::string OwnHostName() {
    char name[256] = "";
    return gethostname(name, sizeof name - 1) == 0 ? name : "";
}

Socket raw::CreateSocket(int family, int type, int protocol) { return socket(family, type | SOCK_CLOEXEC, protocol); }

int raw::Send(Socket socket, const void *data, size_t size, int flags, const SocketAddress *receiver) {
    const sockaddr_in system = ToSystem(receiver ? *receiver : SocketAddress());
    const auto *address = receiver ? reinterpret_cast<const sockaddr *>(&system) : nullptr;
    return int(
        TEMP_FAILURE_RETRY(sendto(socket, data, size, flags | MSG_NOSIGNAL, address, address ? sizeof system : 0)));
}

int raw::Recv(Socket socket, void *buffer, size_t size, int flags, SocketAddress *sender) {
    if (!sender) return int(TEMP_FAILURE_RETRY(recv(socket, buffer, size, flags)));
    return WithAddress(sender, [&](sockaddr *address, socklen_t *addressSize) {
        return recvfrom(socket, buffer, size, flags, address, addressSize);
    });
}

int raw::SetOption(Socket socket, int level, int name, const void *value, int size) {
    return setsockopt(socket, level, name, value, socklen_t(size));
}

int raw::GetOption(Socket socket, int level, int name, void *value, int *size) {
    return getsockopt(socket, level, name, value, reinterpret_cast<socklen_t *>(size));
}

int raw::Control(Socket socket, unsigned long request, void *argument) { return ioctl(socket, request, argument); }

} // namespace platform
