#include "engine/common/SocketDebugger.h"

#include "engine/common/log/LogPrint.h"
#include "engine/framework/Clock.h"

#include <cerrno>

namespace kivo::common {

// A tool that leaves so much unread is dropped; one that sends so much has to wait until it is used up.
static constexpr size_t kQueueLimit = 16 << 20;

static bool WouldWait() { return errno == EWOULDBLOCK || errno == EAGAIN; }

int SocketDebugger::Listen(uint16_t port, bool anyHost) {
    listener_ = sys::CreateSocket(sys::SocketType::Stream);
    if (listener_ == sys::kNoSocket) return -2;
    sys::SetSockOpt(listener_, sys::SocketOption::ReuseAddress, 1);
    if (sys::Bind(listener_, {anyHost ? sys::kAnyHost : sys::kThisHost, port}) < 0) return -3;
    if (sys::Listen(listener_, 0) < 0) return -4;
    if (sys::SetNonBlocking(listener_, true) < 0) return -5;
    return 0;
}

int SocketDebugger::Start(uint16_t port, bool anyHost) {
    if (state_ != State::Stopped) return 0;
    int error = Listen(port, anyHost);
    if (error) {
        LogPrint(30, "GetLastError: %d", errno);
        if (listener_ != sys::kNoSocket) sys::CloseSocket(listener_);
        listener_ = sys::kNoSocket;
        return error;
    }
    state_ = State::Listening;
    std::vector<sys::Socket> waiting = {listener_};
    if (sys::Select(&waiting, nullptr, nullptr, std::chrono::seconds(2)) > 0) Accept();
    return 0;
}

bool SocketDebugger::Accept() {
    if (state_ != State::Listening) return false;
    client_ = sys::Accept(listener_);
    if (client_ == sys::kNoSocket) return false;
    sys::SetNonBlocking(client_, true);
    outgoing.Clear();
    incoming.Clear();
    state_ = State::Connected;
    return true;
}

void SocketDebugger::CloseClient() {
    if (client_ == sys::kNoSocket) return;
    sys::SetSockOpt(client_, sys::SocketOption::Linger, -1);
    sys::CloseSocket(client_);
    client_ = sys::kNoSocket;
}

void SocketDebugger::OnDisconnect() {
    CloseClient();
    if (state_ == State::Connected) state_ = State::Listening;
}

int SocketDebugger::Poll() {
    if (state_ == State::Stopped) return -1;
    if (state_ == State::Listening) return Accept();
    SendAll();
    return 1;
}

bool SocketDebugger::Stop() {
    if (state_ == State::Stopped) return false;
    CloseClient();
    sys::CloseSocket(listener_);
    listener_ = sys::kNoSocket;
    state_ = State::Stopped;
    outgoing.Clear();
    incoming.Clear();
    return true;
}

void SocketDebugger::Receive() {
    char chunk[1024];
    while (state_ == State::Connected && incoming.Size() < kQueueLimit) {
        int count = sys::Recv(client_, chunk, sizeof chunk);
        if (count < 0 && WouldWait()) return;
        if (count <= 0)
            OnDisconnect();
        else
            incoming.Write(chunk, size_t(count));
    }
}

void SocketDebugger::SendAll() {
    while (state_ == State::Connected && outgoing.Size()) {
        int count = sys::Send(client_, outgoing.Unread().data(), outgoing.Size());
        if (count >= 0) {
            outgoing.Consume(size_t(count));
            continue;
        }
        if (WouldWait() && outgoing.Size() < kQueueLimit) return;
        if (!WouldWait() && errno != ECONNRESET) LogError("send_all socket error %d", errno);
        OnDisconnect();
    }
}

void SocketDebugger::WriteMessage(std::string_view message) {
    if (state_ != State::Connected) return;
    const uint8_t length[] = {uint8_t(message.size()), uint8_t(message.size() >> 8)};
    outgoing.Write(length, sizeof length);
    outgoing.Write(message.data(), message.size());
}

SocketDebugger::Reply SocketDebugger::ReadMessage(std::string &out) {
    out.clear();
    Receive();
    std::span<const uint8_t> bytes = incoming.Unread();
    const size_t length = bytes.size() < 2 ? 0 : bytes[0] | bytes[1] << 8;
    if (bytes.size() >= 2 && bytes.size() - 2 >= length) {
        out.assign(reinterpret_cast<const char *>(bytes.data()) + 2, length);
        incoming.Consume(2 + length);
        return Reply::Message;
    }
    SendAll();
    return state_ == State::Connected ? Reply::None : Reply::NotConnected;
}

bool SocketDebugger::WaitMessage(std::string &out) {
    Reply reply;
    while ((reply = ReadMessage(out)) == Reply::None) sys::Sleep(100);
    return reply == Reply::Message;
}

} // namespace kivo::common
