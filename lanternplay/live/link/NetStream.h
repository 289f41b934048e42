#pragma once

#include "lanternplay/live/link/CTcpClient.h"
#include "lanternplay/live/service/JsonMessages.h"
#include "lanternplay/live/service/LiveService.h"
#include "platform/Worker.h"

namespace kivo::lanternplay {

struct NetStreamCallbackParam final : IAsync_CallbackParam {
    explicit NetStreamCallbackParam(std::string message) : text(std::move(message)) {}
    std::string text;
};

// The video link: an authenticated, encrypted connection to the live service. It transfers reports (see
// docs/live-streams.md). One thread steps it through its phases. Other threads can send, and never have to wait for
// that thread, because the lock only protects members.
class NetStream {
public:
    using Duration = CallbackTable::Duration;
    enum class Phase { Pausing, Connecting, ExchangingKey, CheckingIdentity, Verified };
    static constexpr int kNotRunning = -1;

    // The service's worker must be stopped before this object is destroyed.
    explicit NetStream(const LiveService &service);
    ~NetStream();

    // Runs the link on its own thread.
    void Start();
    void Stop();
    // Without its own thread: the caller calls Step regularly, and provides the clock. A step only waits for the server
    // list, and while it looks up a name.
    void Open();
    void Step(const CallbackTable::Clock &clock, std::stop_token stop = {});

    // Sends a JSON text. `function` gets the response with the same "context" as a NetStreamCallbackParam. If
    // `deadline` is greater than 0 and there is no response by then, it gets null.
    int Request(const std::string &text, CallbackTable::Owner owner = nullptr, Duration deadline = {},
                PlayerCallbackFn function = {});
    // If the link is not connected, these two keep the report for up to a minute.
    void SendStartupTrace(const std::string &report);
    void SendStartPlayTrace(const std::string &report);
    // Returns false if the link is not connected.
    bool SendIntervalTrace(const std::string &report);

    Phase GetPhase() const;
    VideoLinkServer GetServer() const; // server of the last attempt to connect

private:
    struct PendingReport {
        int64_t time;
        std::string text;
    };

    void Run(std::stop_token stop);
    void Enter(Phase phase, Duration deadline);
    void Abandon(Duration now);
    void RequestServerList(std::stop_token stop);
    void Connect(std::stop_token stop);
    void StepConnecting(Duration now);
    void WaitReply(Phase phase, Duration now);
    bool OnKeyResponse(const std::string &reply, Duration now);
    bool OnIdentityResponse(const std::string &reply, Duration now);
    void StepVerified(Duration now);
    void Deliver(std::string message);
    void OnHeartbeat(bool isAnswered);
    void SendOrQueue(int command, const std::string &report);
    std::string MakeMessage(int command, const std::string *report = nullptr) const;
    void ReportState(const char *type, bool withFlags);

    const LiveService &service_;
    CTcpClient client_; // its lock is acquired while this object's lock is held

    mutable std::mutex mutex_;
    bool isRunning_ = false;
    Phase phase_ = Phase::Pausing;
    VideoLinkServer server_;
    int missedHeartbeats_ = 0;
    bool hasTimedOut_ = false;
    std::vector<PendingReport> pending_;
    std::set<CallbackId> awaited_;

    // Only used by the thread that calls Step.
    std::vector<VideoLinkServer> servers_;
    Duration deadline_ = Duration::min();    // of the current phase
    Duration lastStep_{}, sinceHeartbeat_{}; // only count time in the phase Verified
    platform::Worker thread_;
};

} // namespace kivo::lanternplay
