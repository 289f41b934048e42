/*
 * Opens a listening socket, accepts one connection from it and moves bytes between that and the
 * two queues. Both sockets are non-blocking, so the transfer loops run until the system would make
 * them wait, and treat that as success. kNoSocket marks a closed handle, which lets Close and
 * DropTool be called in any state.
 */
#include "engine/common/ToolLink.h"

#include <cerrno>
#include <utility>
#include <vector>

namespace kivo::common {

static bool WouldWait() { return errno == EWOULDBLOCK || errno == EAGAIN; }

ToolLink::Failure ToolLink::OpenListener(uint16_t port) {
    listener_ = sys::CreateSocket(sys::SocketType::Stream);
    if (listener_ == sys::kNoSocket) return Failure::Create;
    if (sys::SetSockOpt(listener_, sys::SocketOption::ReuseAddress, 1) < 0) return Failure::Reuse;
    if (sys::Bind(listener_, {host_, port}) < 0) return Failure::Bind;
    if (sys::Listen(listener_, 0) < 0) return Failure::Listen;
    if (sys::SetNonBlocking(listener_, true) < 0) return Failure::NonBlocking;
    return Failure::None;
}

ToolLink::Failure ToolLink::Listen(uint16_t port) {
    const Failure failure = OpenListener(port);
    if (failure == Failure::None) return failure;
    // Close makes further system calls, which may overwrite errno.
    const int reason = errno;
    Close();
    errno = reason;
    return failure;
}

void ToolLink::Close() {
    DropTool();
    if (IsListening()) sys::CloseSocket(std::exchange(listener_, sys::kNoSocket));
}

bool ToolLink::WaitForTool(std::chrono::milliseconds time) const {
    std::vector<sys::Socket> waiting = {listener_};
    return sys::Select(&waiting, nullptr, nullptr, time) > 0;
}

bool ToolLink::Accept() {
    if (!IsListening() || HasTool()) return false;
    tool_ = sys::Accept(listener_);
    if (HasTool() && sys::SetNonBlocking(tool_, true) < 0) DropTool();
    if (HasTool()) incoming.Clear();
    return HasTool();
}

void ToolLink::DropTool() {
    if (!HasTool()) return;
    sys::SetSockOpt(tool_, sys::SocketOption::Linger, -1);
    sys::CloseSocket(std::exchange(tool_, sys::kNoSocket));
}

bool ToolLink::Receive(size_t limit) {
    char chunk[1024];
    // The limit is checked before a chunk is read, so the queue can pass it by up to 1023 bytes.
    while (incoming.Size() < limit) {
        const int count = sys::Recv(tool_, chunk, sizeof chunk);
        // Zero means that the tool has closed its side. A negative count keeps the connection only
        // if there is just nothing to read yet.
        if (count <= 0) return count < 0 && WouldWait();
        incoming.Write(chunk, size_t(count));
    }
    return true;
}

int ToolLink::Send() {
    while (outgoing.Size()) {
        const int count = sys::Send(tool_, outgoing.Unread().data(), outgoing.Size());
        // What the socket does not take now stays queued for the next call.
        if (count < 0) return WouldWait() ? 0 : errno;
        outgoing.Consume(size_t(count));
    }
    return 0;
}

} // namespace kivo::common
