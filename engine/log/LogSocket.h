#pragma once

#include "engine/common/ToolLink.h"
#include "engine/common/log/ILog.h"

#include <mutex>

namespace kivo::common {

// A debug console over TCP, for one client at a time. The client receives all lines that are written while it is
// connected, each with one line feed at its end. Lines that it sends are passed to the scripts as debug input: one at
// each poll, and all remaining ones after it has disconnected.
//
// Options: "Port", and "DeviceSyncSpan", the minimum time between two polls in milliseconds.
class LogSocket final : public ILogOutput {
public:
    ~LogSocket() { Close(); }

    void Write(int channel, std::string_view prefix, std::string_view text) override;
    void SetOption(std::string_view key, std::string_view value) override;
    void Open() override;
    void Close() override;
    // Main thread only. Never waits for the network.
    void Flush() override;

private:
    void Poll();
    void AcceptClient();
    void Receive();
    bool DispatchLine(); // false if there is no complete line
    void Send();
    void Disconnect();

    int port_ = 0;
    int syncSpanMs_ = 1000;
    double lastPollMs_ = -1;
    double lastReceivedMs_ = 0; // when the client last received data, or had no large backlog

    ToolLink link_;
    // Protects the link's outgoing queue and the state, which are used by the threads that write and the one that
    // polls.
    std::mutex outgoingLock_;
    enum class Client { None, Connected, TooSlow } clientState_ = Client::None;
};

} // namespace kivo::common
