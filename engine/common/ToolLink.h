#pragma once

#include "engine/common/memory/RingBuffer.h"
#include "engine/framework/Socket.h"

#include <chrono>

namespace kivo::common {

// A TCP port for one remote tool at a time, with a queue for each direction. Uses no locks and writes nothing to the
// log. Only WaitForTool waits for the network.
class ToolLink {
public:
    enum class Failure { None, Create, Reuse, Bind, Listen, NonBlocking };

    ToolLink() = default;
    ~ToolLink() { Close(); }
    ToolLink(const ToolLink &) = delete;
    ToolLink &operator=(const ToolLink &) = delete;

    // Affects all ports that are opened after this. By default, only tools on this machine can connect.
    static void OpenToOtherMachines(bool open) { host_ = open ? sys::kAnyHost : sys::kThisHost; }

    // If this fails, errno contains the reason.
    Failure Listen(uint16_t port);
    void Close();
    bool IsListening() const { return listener_ != sys::kNoSocket; }

    // Returns true if a tool tries to connect within this time.
    bool WaitForTool(std::chrono::milliseconds time) const;
    // Returns true if a tool was waiting and none was connected. Clears what the previous tool has sent.
    bool Accept();
    void DropTool();
    bool HasTool() const { return tool_ != sys::kNoSocket; }

    // Moves received data to `incoming`, until that contains `limit` bytes. Returns false if the tool has disconnected.
    bool Receive(size_t limit);
    // Sends as much of `outgoing` as possible without waiting. Returns 0, or errno if the connection is lost.
    int Send();

    utils::RingBuffer outgoing;
    utils::RingBuffer incoming;

private:
    Failure OpenListener(uint16_t port);

    static inline auto host_ = sys::kThisHost;
    sys::Socket listener_ = sys::kNoSocket;
    sys::Socket tool_ = sys::kNoSocket;
};

} // namespace kivo::common
