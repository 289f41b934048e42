#pragma once

#include "engine/common/ToolLink.h"
#include "engine/common/log/ILog.h"

#include <mutex>

namespace kivo::common {

// A debug console over TCP. One client at a time receives every log line written since it came, each with one line feed
// at its end, and sends lines that the scripts take as debug input, one each poll, and what is left once it has gone.
//
// Options: "Port"; "DeviceSyncSpan", the least time between two polls in milliseconds.
class LogSocket final : public ILogOutput {
public:
    ~LogSocket() { Close(); }

    void Write(int channel, std::string_view prefix, std::string_view text) override;
    void SetOption(std::string_view key, std::string_view value) override;
    void Open() override;
    void Close() override;
    // Main thread. Never waits for the network.
    void Flush() override;

private:
    void Poll();
    void AcceptClient();
    void Receive();
    bool HandOverLine(); // false when there is no whole one
    void Send();
    void Disconnect();

    int port_ = 0;
    int syncSpanMs_ = 1000;
    double lastPollMs_ = -1;
    double lastTakenMs_ = 0; // when the client took something, or had not much to take

    ToolLink link_;
    // Between the threads that log and the one that polls: guards the link's outgoing queue and the state.
    std::mutex outgoingLock_;
    enum class Client { None, Connected, TooSlow } clientState_ = Client::None;
};

} // namespace kivo::common
