#include "engine/log/LogSocket.h"

#include "engine/common/NumberText.h"
#include "engine/common/log/DebugPrintf.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/framework/Clock.h"
#include "engine/game/IGame.h"

#include <cerrno>

namespace kivo::common {

namespace {

// A client that reads too slowly, or sends a line longer than this, is dropped.
constexpr size_t kQueueLimit = 1 << 20;

bool WouldWait() { return errno == EWOULDBLOCK || errno == EAGAIN; }

} // namespace

void LogSocket::SetOption(std::string_view key, std::string_view value) {
    if (value.empty()) return;
    if (key == "Port") ReadNumber(value, port_);
    if (key == "DeviceSyncSpan") ReadNumber(value, syncSpanMs_);
    if (key == "RemoteTools") anyHost_ = value == "true";
}

// 0, or the number of the step that failed.
int LogSocket::StartListening() {
    listener_ = sys::CreateSocket(sys::SocketType::Stream);
    if (listener_ == sys::kNoSocket) return -2;
    if (sys::SetSockOpt(listener_, sys::SocketOption::ReuseAddress, 1) < 0) return -3;
    if (sys::Bind(listener_, {anyHost_ ? sys::kAnyHost : sys::kThisHost, uint16_t(port_)}) < 0) return -4;
    if (sys::Listen(listener_, 0) < 0) return -5;
    if (sys::SetNonBlocking(listener_, true) < 0) return -6;
    return 0;
}

void LogSocket::Open() {
    if (listener_ != sys::kNoSocket) return;
    int error = StartListening();
    if (!error) return;
    Close();
    DebugPrintf("[log socket]init failed, err code:%d", error);
}

void LogSocket::Close() {
    Disconnect();
    if (listener_ != sys::kNoSocket) sys::CloseSocket(listener_);
    listener_ = sys::kNoSocket;
}

void LogSocket::Write(int, std::string_view prefix, std::string_view text) {
    std::lock_guard lock(outgoingLock_);
    if (clientState_ != Client::Connected) return;
    if (outgoing_.Size() + prefix.size() + text.size() >= kQueueLimit) {
        clientState_ = Client::TooSlow;
        return;
    }
    outgoing_.Write(prefix.data(), prefix.size());
    outgoing_.Write(text.data(), text.size());
    outgoing_.Write("\n", 1);
}

void LogSocket::Flush() {
    double now = sys::GetTimeMs();
    if (lastPollMs_ < 0) lastPollMs_ = now;
    if (now - lastPollMs_ <= syncSpanMs_) return;
    Poll();
    lastPollMs_ = sys::GetTimeMs();
}

void LogSocket::Poll() {
    if (client_ == sys::kNoSocket) {
        AcceptClient();
        return;
    }
    Receive();
    HandOverLine();
    Send();
}

void LogSocket::AcceptClient() {
    if (listener_ == sys::kNoSocket) return;
    client_ = sys::Accept(listener_);
    if (client_ == sys::kNoSocket) return;
    if (sys::SetNonBlocking(client_, true) < 0) {
        Disconnect();
        return;
    }
    incoming_.Clear(); // only now: the last line of a client counts, even when it has left since
    std::lock_guard lock(outgoingLock_);
    clientState_ = Client::Connected;
}

void LogSocket::Receive() {
    char chunk[1024];
    while (incoming_.Size() < kQueueLimit) {
        int count = sys::Recv(client_, chunk, sizeof chunk);
        if (count < 0 && WouldWait()) return;
        if (count <= 0) {
            Disconnect();
            return;
        }
        incoming_.Write(chunk, size_t(count));
        DebugPrintf("%.*s", count, chunk);
    }
}

void LogSocket::HandOverLine() {
    std::string_view waiting(reinterpret_cast<const char *>(incoming_.Unread().data()), incoming_.Size());
    size_t end = waiting.find('\n');
    if (end == std::string_view::npos) {
        if (waiting.size() >= kQueueLimit) Disconnect();
        return;
    }
    std::string line(waiting.substr(0, end));
    incoming_.Consume(end + 1);
    if (game::IGame *game = g_interfaces.game) game->QueueScriptCommand(line.c_str());
}

void LogSocket::Send() {
    std::unique_lock lock(outgoingLock_);
    bool lost = clientState_ == Client::TooSlow;
    while (!lost && outgoing_.Size()) {
        int count = sys::Send(client_, outgoing_.Unread().data(), outgoing_.Size());
        if (count < 0 && WouldWait()) return;
        lost = count < 0;
        if (!lost) outgoing_.Consume(size_t(count));
    }
    lock.unlock();
    if (lost) Disconnect();
}

void LogSocket::Disconnect() {
    if (client_ != sys::kNoSocket) {
        sys::SetSockOpt(client_, sys::SocketOption::Linger, -1);
        sys::CloseSocket(client_);
        client_ = sys::kNoSocket;
    }
    std::lock_guard lock(outgoingLock_);
    outgoing_.Clear();
    clientState_ = Client::None;
}

} // namespace kivo::common
