#pragma once

#include "lanternplay/live/link/CTcpClient.h"
#include "lanternplay/live/service/Answers.h"
#include "lanternplay/live/service/LiveService.h"
#include "platform/Worker.h"

namespace kivo::lanternplay {

struct NetStreamCallbackParam final : IAsync_CallbackParam {
    explicit NetStreamCallbackParam(std::string message) : text(std::move(message)) {}
    std::string text;
};

// The video link: a signed-in, enciphered connection to the live service, which carries reports (docs/live-streams.md).
// One thread steps it through its phases. Any other may send, and never waits for that one: the lock guards fields
// only.
class NetStream {
public:
    using Duration = CallbackTable::Duration;
    enum class Phase { Pausing, Connecting, ExchangingKey, CheckingIdentity, Verified };
    static constexpr int kNotRunning = -1;

    // The service's worker must have stopped before it goes.
    explicit NetStream(const LiveService &service);
    ~NetStream();

    // With a thread of its own.
    void Start();
    void Stop();
    // Without one: the caller steps, with its own time. A step waits only for the server list and for a name.
    void Open();
    void Step(const CallbackTable::Clock &clock, std::stop_token stop = {});

    // Sends a JSON text. The function gets the answer that has its "context", as a NetStreamCallbackParam; or null
    // after the deadline, if that is above 0.
    int Request(const std::string &text, CallbackTable::Owner owner = nullptr, Duration deadline = {},
                PlayerCallbackFn function = {});
    // These two wait a minute for the link.
    void SendStartupTrace(const std::string &report);
    void SendStartPlayTrace(const std::string &report);
    // False when there is no link to take it.
    bool SendIntervalTrace(const std::string &report);

    Phase GetPhase() const;
    VideoLinkServer GetServer() const; // of the last attempt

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
    bool OnKeyAnswer(const std::string &reply, Duration now);
    bool OnIdentityAnswer(const std::string &reply, Duration now);
    void StepVerified(Duration now);
    void Deliver(std::string message);
    void OnHeartbeat(bool isAnswered);
    void SendOrKeep(int command, const std::string &report);
    std::string MakeMessage(int command, const std::string *report = nullptr) const;
    void ReportState(const char *type, bool withFlags);

    const LiveService &service_;
    CTcpClient client_; // its lock is taken inside this one's

    mutable std::mutex mutex_;
    bool isRunning_ = false;
    Phase phase_ = Phase::Pausing;
    VideoLinkServer server_;
    int missedHeartbeats_ = 0;
    bool hasTimedOut_ = false;
    std::vector<PendingReport> pending_;
    std::set<CallbackId> awaited_;

    // The stepping thread's own.
    std::vector<VideoLinkServer> servers_;
    Duration deadline_ = Duration::min();    // of the phase
    Duration lastStep_{}, sinceHeartbeat_{}; // only verified time counts
    platform::Worker thread_;
};

} // namespace kivo::lanternplay
