#include "netbase/net/Sockets.h"

#include "netbase/Inside.h"
#include "platform/SocketCalls.h"

#include <cerrno>
#include <cstdio>
#include <system_error>

namespace kivo::netbase {

namespace {

using platform::SocketAddress;
using platform::SocketOption;
static_assert(kReadable == int(platform::kReadable) && kWritable == int(platform::kWritable) &&
              kFailed == int(platform::kFailed));

SocketAddress ToPlatform(const NetAddress *address) {
    return {netbase_addr_ip(address), uint16_t(netbase_addr_port(address))};
}

// Writes the address to `out` if `call` succeeds.
template <class Call>
int WithAddress(NetAddress *out, Call call) {
    SocketAddress address;
    const int result = call(address);
    if (result >= 0 && out) netbase_addr_make_ip(out, address.host, address.port);
    return result;
}

template <class Call>
int MoveAll(int length, Call call) {
    int done = 0;
    while (done < length) {
        const int count = call(done);
        if (count == 0) return -1;
        if (count < 0) return errno == EWOULDBLOCK ? done : -(1000 + errno);
        done += count;
    }
    return done;
}

int Switch(int socket, int kind, bool on) {
    switch (kind) {
    case kNonBlocking:
        return platform::SetNonBlocking(socket, on);
    case kReuseAddress:
        return platform::SetSockOpt(socket, SocketOption::ReuseAddress, on);
    case kNoDelay:
        return platform::SetSockOpt(socket, SocketOption::NoDelay, on);
    default:
        return kind == kNoPush ? -1000 : 0;
    }
}

// Another process may connect to the listener first. Then the two sockets are not connected to each other, and this
// returns false.
bool TryPair(int sockets[2]) {
    const int listener = platform::CreateSocket(platform::SocketType::Stream);
    const int caller = platform::CreateSocket(platform::SocketType::Stream);
    int accepted = -1;
    NetAddress address, seen, own;
    netbase_addr_make_ip(&address, platform::kThisHost, 0);
    const bool isPair = netbase_sock_bind(listener, &address) == 0 && netbase_sock_listen(listener, 1) == 0 &&
                        netbase_sock_local_name(listener, &address) == 0 &&
                        netbase_sock_connect(caller, &address) == 0 &&
                        (accepted = netbase_sock_accept(listener, &seen)) >= 0 &&
                        netbase_sock_local_name(caller, &own) == 0 && netbase_addr_compare(&seen, &own) == 0;
    netbase_sock_close(listener);
    if (!isPair) return netbase_sock_close(caller), netbase_sock_close(accepted), false;
    sockets[0] = caller;
    sockets[1] = accepted;
    return true;
}

} // namespace

int netbase_sock_create(int family, int type, int protocol) {
    return platform::raw::CreateSocket(family, type, protocol);
}
int netbase_sock_close(int socket) { return socket < 0 ? 0 : platform::CloseSocket(socket); }
int netbase_sock_bind(int socket, const NetAddress *address) { return platform::Bind(socket, ToPlatform(address)); }
int netbase_sock_listen(int socket, int backlog) { return platform::Listen(socket, backlog); }
int netbase_sock_connect(int socket, const NetAddress *address) {
    return platform::Connect(socket, ToPlatform(address));
}

int netbase_sock_shutdown(int socket, int how) {
    if (how < 0 || how > int(platform::SocketDirection::Both)) return errno = EINVAL, -1;
    return platform::Shutdown(socket, platform::SocketDirection(how));
}

int netbase_sock_accept(int socket, NetAddress *peer) {
    return WithAddress(peer, [&](SocketAddress &found) { return platform::Accept(socket, &found); });
}
int netbase_sock_local_name(int socket, NetAddress *address) {
    return WithAddress(address, [&](SocketAddress &found) { return platform::GetSockName(socket, found); });
}
int netbase_sock_peer_name(int socket, NetAddress *address) {
    return WithAddress(address, [&](SocketAddress &found) { return platform::GetPeerName(socket, found); });
}

int netbase_sock_send(int socket, const void *data, int length, int flags) {
    return netbase_sock_sendto(socket, data, length, flags, nullptr);
}
int netbase_sock_recv(int socket, void *buffer, int length, int flags) {
    return netbase_sock_recvfrom(socket, buffer, length, flags, nullptr);
}

int netbase_sock_sendto(int socket, const void *data, int length, int flags, const NetAddress *address) {
    const SocketAddress receiver = address ? ToPlatform(address) : SocketAddress();
    return platform::raw::Send(socket, data, size_t(std::max(length, 0)), flags, address ? &receiver : nullptr);
}

int netbase_sock_recvfrom(int socket, void *buffer, int length, int flags, NetAddress *address) {
    return WithAddress(address, [&](SocketAddress &sender) {
        return platform::raw::Recv(socket, buffer, size_t(std::max(length, 0)), flags, &sender);
    });
}

int netbase_sock_setopt(int socket, int level, int option, const void *value, int length) {
    return platform::raw::SetOption(socket, level, option, value, length);
}
int netbase_sock_getopt(int socket, int level, int option, void *value, int *length) {
    return platform::raw::GetOption(socket, level, option, value, length);
}
int netbase_sock_ioctl(int socket, unsigned long request, void *argument) {
    return platform::raw::Control(socket, request, argument);
}

char *netbase_sock_error_text(int code, char *buffer, int size) {
    static char shared[1024];
    if (!buffer) return netbase_sock_error_text(code, shared, sizeof shared);
    std::snprintf(buffer, size_t(std::max(size, 0)), "%s", std::system_category().message(code).c_str());
    return buffer;
}

int netbase_sock_send_all(int socket, const void *data, int length) {
    return MoveAll(length, [&](int done) {
        return netbase_sock_send(socket, static_cast<const char *>(data) + done, length - done, 0);
    });
}

int netbase_sock_recv_all(int socket, void *buffer, int length) {
    return MoveAll(length, [&](int done) {
        return netbase_sock_recv(socket, static_cast<char *>(buffer) + done, length - done, 0);
    });
}

int netbase_sock_option_on(int socket, int kind) { return Switch(socket, kind, true); }
int netbase_sock_option_off(int socket, int kind) { return Switch(socket, kind, false); }

int netbase_sock_keepalive(int socket, int enable, int idleSeconds, int intervalSeconds) {
    if (platform::SetSockOpt(socket, SocketOption::KeepAlive, 1) != 0) return -1;
    if (enable < 0 || idleSeconds < 0 || intervalSeconds < 0) return 0;
    const auto set = [&](SocketOption option, int seconds) { // the system's limits for these times
        return platform::SetSockOpt(socket, option, std::clamp(seconds, 1, 32767)) == 0;
    };
    return set(SocketOption::KeepAliveIdle, idleSeconds) && set(SocketOption::KeepAliveInterval, intervalSeconds) ? 0
                                                                                                                  : -1;
}

int netbase_sock_set_buffers(int socket, const int sizes[2]) {
    if (sizes[0] > 0 && platform::SetSockOpt(socket, SocketOption::ReceiveBufferSize, sizes[0]) != 0) return -1;
    return sizes[1] > 0 ? platform::SetSockOpt(socket, SocketOption::SendBufferSize, sizes[1]) : 0;
}

int netbase_sock_udp_open(int port, uint32_t ip, int nonBlocking) {
    const int socket = platform::CreateSocket(platform::SocketType::Datagram);
    if (socket < 0) return -1;
    if (platform::Bind(socket, {ip, uint16_t(port)}) != 0) return netbase_sock_close(socket), -2;
    Switch(socket, kNonBlocking, nonBlocking);
    Switch(socket, kReuseAddress, true);
    return socket;
}

int netbase_sock_pair(int sockets[2]) { return TryPair(sockets) || TryPair(sockets) || TryPair(sockets) ? 0 : -1; }

int netbase_sock_select_many(const int *sockets, const int *events, int *results, int count, int milliseconds) {
    std::vector<platform::WatchedSocket> watched;
    for (int i = 0; i < count; ++i) watched.push_back({sockets[i], events[i]});
    const int ready = platform::Poll(watched, milliseconds);
    for (int i = 0; results && i < count; ++i) results[i] = ready > 0 ? watched[i].found : 0;
    return ready;
}

int netbase_sock_select_sets(const int *sockets, const int *events, int *results, int count, int milliseconds,
                             void *workSpace) {
    return workSpace ? netbase_sock_select_many(sockets, events, results, count, milliseconds) : 12 * count + 12;
}

int netbase_sock_select_one(int socket, int events, int milliseconds) {
    int found = 0;
    netbase_sock_select_many(&socket, &events, &found, 1, milliseconds);
    return found;
}

int netbase_sock_wait(int socket, int events, int milliseconds) {
    return netbase_sock_select_one(socket, events, milliseconds);
}

} // namespace kivo::netbase
