/*
 * Drives a ToolLink once per frame and puts messages with a length prefix on top of its byte
 * queues. Poll, or ReadMessage in a waiting loop, moves bytes between the socket and the queues;
 * WriteMessage only fills the outgoing queue, so nothing leaves before the next SendAll. A lost
 * connection or an overfull outgoing queue ends in OnDisconnect, which by default leaves the port
 * open for the next tool.
 */
#include "engine/common/SocketDebugger.h"

#include "engine/common/log/LogPrint.h"
#include "engine/framework/Clock.h"
#include "platform/Message.h"

#include <cerrno>

namespace kivo::common {

// If more than this waits to be sent, the tool is disconnected. If more than this has been received, the tool has to
// wait until it is processed.
static constexpr size_t kQueueLimit = 16 << 20;

int SocketDebugger::Start(uint16_t port) {
    if (IsListening()) return 0;
    if (const Failure failure = Listen(port); failure != Failure::None) {
        LogPrint(30, "GetLastError: %d", errno);
        constexpr int codes[] = {0, -2, -3, -3, -4, -5}; // indexed by Failure
        return codes[int(failure)];
    }
    if (WaitForTool(std::chrono::seconds(2))) Accept();
    return 0;
}

bool SocketDebugger::Accept() {
    if (!ToolLink::Accept()) return false;
    // ToolLink::Accept clears only `incoming`. Bytes left for the previous tool could start in the
    // middle of a message.
    outgoing.Clear();
    return true;
}

void SocketDebugger::OnDisconnect() { DropTool(); }

int SocketDebugger::Poll() {
    if (!IsListening()) return -1;
    if (!HasTool()) return Accept();
    Receive(); // also detects if the tool has disconnected
    SendAll();
    return HasTool();
}

bool SocketDebugger::Stop() {
    if (!IsListening()) return false;
    Close();
    outgoing.Clear();
    incoming.Clear();
    return true;
}

void SocketDebugger::Receive() {
    if (HasTool() && !ToolLink::Receive(kQueueLimit)) OnDisconnect();
}

void SocketDebugger::SendAll() {
    if (!HasTool()) return;
    const int error = Send();
    if (error && error != ECONNRESET && error != EPIPE) LogError("send_all socket error %d", error);
    if (error || outgoing.Size() >= kQueueLimit) OnDisconnect();
}

void SocketDebugger::WriteMessage(std::string_view message) {
    if (!HasTool()) return;
    const uint8_t length[] = {uint8_t(message.size()), uint8_t(message.size() >> 8)};
    outgoing.Write(length, sizeof length);
    outgoing.Write(message.data(), message.size());
}

SocketDebugger::Reply SocketDebugger::ReadMessage(std::string &out) {
    out.clear();
    Receive();
    // Dropping the tool does not clear `incoming`, so complete messages that came before it are
    // still returned.
    std::span<const uint8_t> bytes = incoming.Unread();
    // The low byte comes first: 0x2C 0x01 is 44 + 256 = 300, so this message is complete at 302
    // bytes. Until then, nothing is consumed.
    const size_t length = bytes.size() < 2 ? 0 : bytes[0] | bytes[1] << 8;
    if (bytes.size() >= 2 && bytes.size() - 2 >= length) {
        out.assign(reinterpret_cast<const char *>(bytes.data()) + 2, length);
        incoming.Consume(2 + length);
        return Reply::Message;
    }
    // WaitMessage does not call Poll, so queued replies have to leave here.
    SendAll();
    return HasTool() ? Reply::None : Reply::NotConnected;
}

bool SocketDebugger::WaitMessage(std::string &out) {
    Reply reply;
    while ((reply = ReadMessage(out)) == Reply::None && !platform::IsQuitPending()) OnWaiting();
    return reply == Reply::Message;
}

void SocketDebugger::OnWaiting() { sys::Sleep(100); }

} // namespace kivo::common
