#include "platform/NamedPipe.h"

#include <cerrno>
#include <chrono>
#include <cstdio>
#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>
#include <utility>

// The pipe is a Unix socket in the folder of the shared blocks.

namespace platform {
namespace {

struct Address : sockaddr_un {
    explicit Address(const SystemName &name) : sockaddr_un{.sun_family = AF_UNIX, .sun_path = {}} {
        fits = size_t(std::snprintf(sun_path, sizeof sun_path, "%s%s", SystemName::kFolder, name.CStr())) <
               sizeof sun_path;
    }
    const sockaddr *Get() const { return reinterpret_cast<const sockaddr *>(this); }
    bool fits;
};

constexpr int kSocketFlags = SOCK_CLOEXEC | SOCK_NONBLOCK;

// Returns the socket. If it leads to another user, closes it and returns -1.
int CloseUnlessOwnUser(int socket) {
    ucred peer = {};
    socklen_t size = sizeof peer;
    if (getsockopt(socket, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == geteuid()) return socket;
    if (socket >= 0) close(socket);
    return -1;
}

void Wait(int socket, short events, int milliseconds) {
    pollfd wanted = {.fd = socket, .events = events, .revents = 0};
    poll(&wanted, 1, milliseconds);
}

} // namespace

NamedPipe::~NamedPipe() {
    StopListening();
    if (socket_ >= 0) close(socket_);
}

bool NamedPipe::Create(std::string_view name) {
    const Address address(name_ = SystemName(name));
    const int listener = address.fits ? socket(AF_UNIX, SOCK_STREAM | kSocketFlags, 0) : -1;
    if (listener < 0) return false;
    if (fchmod(listener, 0600) != 0 || bind(listener, address.Get(), sizeof(sockaddr_un)) != 0) {
        close(listener);
        return false;
    }
    listener_ = listener;
    return listen(listener_, 1) == 0;
}

bool NamedPipe::Open(std::string_view name) {
    const Address address(name_ = SystemName(name));
    const int peer = address.fits ? socket(AF_UNIX, SOCK_STREAM | kSocketFlags, 0) : -1;
    if (peer < 0) return false;
    if (connect(peer, address.Get(), sizeof(sockaddr_un)) == 0)
        socket_ = CloseUnlessOwnUser(peer);
    else
        close(peer);
    unlink(address.sun_path); // in case the server has died and cannot do it
    return socket_ >= 0;
}

bool NamedPipe::WaitForClient(int milliseconds) {
    if (listener_ >= 0) {
        Wait(listener_, POLLIN, milliseconds);
        socket_ = CloseUnlessOwnUser(accept4(listener_, nullptr, nullptr, kSocketFlags));
    }
    if (socket_ >= 0) StopListening();
    return socket_ >= 0;
}

void NamedPipe::StopListening() {
    if (listener_ < 0) return;
    unlink(Address(name_).sun_path);
    close(std::exchange(listener_, -1));
}

size_t NamedPipe::Read(std::span<char> buffer) {
    for (;; Wait(socket_, POLLIN, -1)) {
        const ssize_t count = recv(socket_, buffer.data(), buffer.size(), 0);
        if (count >= 0 || errno != EAGAIN) return count > 0 ? size_t(count) : 0;
    }
}

int NamedPipe::Write(std::string_view bytes, int milliseconds) {
    using namespace std::chrono;
    const auto end = steady_clock::now() + std::chrono::milliseconds(milliseconds);
    while (!bytes.empty()) {
        if (const ssize_t count = send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL); count > 0) {
            bytes.remove_prefix(size_t(count));
            continue;
        }
        if (errno != EAGAIN) return errno;
        const auto left = ceil<std::chrono::milliseconds>(end - steady_clock::now()).count();
        if (left <= 0) return ETIMEDOUT;
        Wait(socket_, POLLOUT, int(left));
    }
    return 0;
}

void NamedPipe::Shutdown() {
    if (socket_ >= 0) shutdown(socket_, SHUT_RDWR);
}

} // namespace platform
