#include "engine/log/LogSocket.h"

#include "engine/common/NumberText.h"
#include "engine/common/log/DebugPrintf.h"
#include "engine/common/log/ILogSink.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/framework/Clock.h"

#include <algorithm>

namespace kivo::common {

namespace {

// Data is sent between frames, and a single frame can write a lot. So a client is only disconnected if it has received
// nothing for a while and this many bytes are waiting. It is also disconnected if it sends a line of this length.
constexpr size_t kQueueLimit = 1 << 20;
constexpr double kTimeoutMs = 1000;
// Limit for any client, because a script may write endlessly.
constexpr size_t kMaxQueueSize = 64 << 20;

} // namespace

void LogSocket::SetOption(std::string_view key, std::string_view value) {
    if (value.empty()) return;
    if (key == "Port") ReadNumber(value, port_);
    if (key == "DeviceSyncSpan") ReadNumber(value, syncSpanMs_);
}

void LogSocket::Open() {
    if (link_.IsListening()) return;
    const ToolLink::Failure failure = link_.Listen(uint16_t(port_));
    if (failure != ToolLink::Failure::None) DebugPrintf("[log socket]init failed, err code:%d", -1 - int(failure));
}

void LogSocket::Close() {
    Disconnect();
    link_.Close();
}

void LogSocket::Write(int, std::string_view prefix, std::string_view text) {
    std::lock_guard lock(outgoingLock_);
    if (clientState_ != Client::Connected) return;
    if (link_.outgoing.Size() + prefix.size() + text.size() >= kMaxQueueSize) {
        clientState_ = Client::TooSlow;
        return;
    }
    link_.outgoing.Write(prefix.data(), prefix.size());
    link_.outgoing.Write(text.data(), text.size());
    link_.outgoing.Write("\n", 1);
}

void LogSocket::Flush() {
    double now = sys::GetTimeMs();
    if (lastPollMs_ < 0) lastPollMs_ = now;
    if (now - lastPollMs_ <= syncSpanMs_) return;
    Poll();
    lastPollMs_ = sys::GetTimeMs();
}

void LogSocket::Poll() {
    if (!link_.HasTool()) {
        AcceptClient();
        return;
    }
    Receive();
    DispatchLine();
    Send();
    while (!link_.HasTool() && DispatchLine()) {
    }
}

void LogSocket::AcceptClient() {
    if (!link_.Accept()) return;
    lastReceivedMs_ = sys::GetTimeMs();
    std::lock_guard lock(outgoingLock_);
    clientState_ = Client::Connected;
}

void LogSocket::Receive() {
    const size_t known = link_.incoming.Size();
    if (!link_.Receive(kQueueLimit)) Disconnect();
    constexpr size_t piece = 1024; // short enough for DebugPrintf
    for (std::span news = link_.incoming.Unread().subspan(known); !news.empty();) {
        const size_t count = std::min(news.size(), piece);
        DebugPrintf("%.*s", int(count), reinterpret_cast<const char *>(news.data()));
        news = news.subspan(count);
    }
}

bool LogSocket::DispatchLine() {
    std::string_view waiting(reinterpret_cast<const char *>(link_.incoming.Unread().data()), link_.incoming.Size());
    size_t end = waiting.find('\n');
    if (end == std::string_view::npos) {
        if (waiting.size() >= kQueueLimit) Disconnect();
        return false;
    }
    std::string line(waiting.substr(0, end));
    link_.incoming.Consume(end + 1);
    if (ILogSink *sink = g_interfaces.logSink) sink->QueueScriptCommand(line.c_str());
    return true;
}

void LogSocket::Send() {
    std::unique_lock lock(outgoingLock_);
    const size_t waiting = link_.outgoing.Size();
    const bool isTooSlow = clientState_ == Client::TooSlow;
    // Do not check whether the client has disconnected. Receive does that, because there may be lines that the client
    // has sent before.
    if (!isTooSlow && link_.HasTool()) link_.Send();
    const size_t left = link_.outgoing.Size();
    lock.unlock();
    if (left < waiting || left < kQueueLimit) lastReceivedMs_ = sys::GetTimeMs();
    if (isTooSlow || sys::GetTimeMs() - lastReceivedMs_ > kTimeoutMs) Disconnect();
}

void LogSocket::Disconnect() {
    link_.DropTool();
    std::lock_guard lock(outgoingLock_);
    link_.outgoing.Clear();
    clientState_ = Client::None;
}

} // namespace kivo::common
