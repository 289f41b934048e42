#pragma once

#include "engine/common/memory/RingBuffer.h"
#include "engine/framework/Socket.h"

#include <chrono>

namespace kivo::common {

// A TCP port for one remote tool at a time, with a queue for each direction. It takes no lock, writes no log line and,
// but for WaitForTool, never waits for the network.
class ToolLink {
public:
    enum class Failure { None, Create, Reuse, Bind, Listen, NonBlocking };

    ToolLink() = default;
    ~ToolLink() { Close(); }
    ToolLink(const ToolLink &) = delete;
    ToolLink &operator=(const ToolLink &) = delete;

    // For all links that listen from now on. Without it they hear this machine only.
    static void OpenToOtherMachines(bool open) { host_ = open ? sys::kAnyHost : sys::kThisHost; }

    // After a failure errno tells why.
    Failure Listen(uint16_t port);
    void Close();
    bool IsListening() const { return listener_ != sys::kNoSocket; }

    // True when one knocks within the time.
    bool WaitForTool(std::chrono::milliseconds time) const;
    // True when a tool was waiting and none is connected. What the one before it sent is forgotten only now.
    bool Accept();
    void DropTool();
    bool HasTool() const { return tool_ != sys::kNoSocket; }

    // Moves what has arrived into `incoming` until that holds `limit` bytes. False when the tool is gone.
    bool Receive(size_t limit);
    // Sends as much of `outgoing` as the network takes. 0, or the errno of a connection that is lost.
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
