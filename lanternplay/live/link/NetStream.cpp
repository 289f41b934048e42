/*
 * Keeps the video link alive by stepping it through its phases: pause, connect, exchange the key,
 * prove the identity, and then transfer messages. Each step first processes the socket and then
 * handles the current phase; failures lead to Abandon, which pauses before the next attempt. A
 * request registers its context in awaited_ and in the callback table, and Deliver uses it to
 * match the response. Heartbeats take the same path from the service's worker, and report their
 * outcome through members that mutex_ protects.
 */
#include "lanternplay/live/link/NetStream.h"

#include "engine/common/Json.h"
#include "lanternplay/live/service/HttpTask.h"
#include "lanternplay/util/PlayerText.h"
#include "lanternplay/util/TraceLog.h"

namespace kivo::lanternplay {

using namespace std::chrono;
using namespace common;

namespace {

enum Command {
    kHeartbeat = 256,
    kIdentityCheck = 257,
    kKeyExchange = 262,
    kIntervalReport = 789,
    kStartPlayReport = 790,
    kStartupReport = 791,
};
constexpr int kReportService = 768;

constexpr auto kStepPause = 50ms; // maximum delay for data from other threads, and for a stop
constexpr auto kResponseTimeout = 5s, kRetryPause = 60s, kHeartbeatPause = 60s, kHeartbeatLimit = 30s;
constexpr int kMaxMissedHeartbeats = 2;
constexpr int64_t kMaxReportAge = 60; // seconds

// A request that runs on the service's worker.
class NetStreamTask final : public Task {
public:
    NetStreamTask(NetStream &link, std::string text, NetStream::Duration deadline, PlayerCallbackFn function)
        : link_(link), text_(std::move(text)), deadline_(deadline), function_(std::move(function)) {}
    // The link itself is the owner of the callback, so the destructor of NetStream unregisters it.
    void Run(std::stop_token) override { link_.Request(text_, &link_, deadline_, function_); }

private:
    NetStream &link_;
    const std::string text_;
    const NetStream::Duration deadline_;
    const PlayerCallbackFn function_;
};

} // namespace

NetStream::NetStream(const LiveService &service) : service_(service), server_{service.config.linkServer} {}

NetStream::~NetStream() {
    // The thread must have ended before the owner is removed. Stop alone leaves the owner
    // registered.
    Stop();
    service_.table.UnregisterOwner(this);
}

void NetStream::Open() {
    // The lock ends with this statement, so the table is called without it. A second call changes
    // nothing.
    if (std::lock_guard lock(mutex_); std::exchange(isRunning_, true)) return;
    service_.table.RegisterOwner(this);
}

void NetStream::Start() {
    Open();
    if (!thread_.IsStarted()) thread_.Start([this](std::stop_token stop) { Run(stop); });
}

void NetStream::Stop() {
    // Cleared first, so that Request refuses new work during the shutdown.
    if (std::lock_guard lock(mutex_); !std::exchange(isRunning_, false)) return;
    TraceLog::Write(TraceLog::kInfo, "NetStream::Stop");
    // The thread has to be gone before the next lines, because only one thread may process the
    // client or change deadline_.
    thread_ = {};
    client_.Process(); // sends the last reports
    client_.Close();
    // The earliest possible deadline lets a later Start connect without a pause.
    Enter(Phase::Pausing, Duration::min());
}

void NetStream::Run(std::stop_token stop) {
    // A steady clock, so that changes of the system time do not shift the deadlines.
    const CallbackTable::Clock clock = [] { return duration_cast<Duration>(steady_clock::now().time_since_epoch()); };
    for (Step(clock, stop); !stop.stop_requested(); Step(clock, stop)) client_.Wait(kStepPause);
}

void NetStream::Step(const CallbackTable::Clock &clock, std::stop_token stop) {
    client_.Process();
    switch (const Phase phase = GetPhase()) {
    case Phase::Pausing:
        if (clock() < deadline_) return;
        RequestServerList(stop);
        // The request may have taken long, so a stop is checked before a connection is opened.
        if (stop.stop_requested()) return;
        Connect(stop);
        // Reads the clock again, so that the time for the list and the name lookup does not count
        // against the timeout. If Connect failed, the next step finds the client closed and
        // abandons the attempt.
        return Enter(Phase::Connecting, clock() + kResponseTimeout);
    case Phase::Connecting:
        return StepConnecting(clock());
    case Phase::ExchangingKey:
    case Phase::CheckingIdentity:
        return WaitReply(phase, clock());
    case Phase::Verified:
        return StepVerified(clock());
    }
}

void NetStream::Enter(Phase phase, Duration deadline) {
    // Needs no lock, because only the stepping thread uses it, or Stop after that thread has
    // ended.
    deadline_ = deadline;
    std::lock_guard lock(mutex_);
    phase_ = phase;
}

void NetStream::Abandon(Duration now) {
    // Leaves the phase before closing, so that other threads stop sending first. After a failure
    // at 100 s, the next attempt starts at 160 s.
    Enter(Phase::Pausing, now + kRetryPause);
    client_.Close();
}

// If the request fails, keeps the old list.
void NetStream::RequestServerList(std::stop_token stop) {
    HttpTask request(service_, Format("appsvrinfo_byplayer?version=%d&platform=pc&src=ruvoplayer&t=%d&iplay=1",
                                      kPlayerVersion, int(service_.unixTime())));
    request.Run(stop);
    if (const auto &response = request.GetResponse(); response.status == response.kOk)
        servers_ = ReadServerList(response.body);
    std::lock_guard lock(mutex_);
    // Without a list, the current address and port are kept, but the other fields return to their
    // defaults. With a list, each attempt picks at random, so a retry can reach another server.
    server_ = servers_.empty() ? VideoLinkServer{server_.address, server_.port}
                               : servers_[size_t(std::rand()) % servers_.size()];
}

void NetStream::Connect(std::stop_token stop) {
    const VideoLinkServer server = GetServer();
    TraceLog::Write(TraceLog::kInfo, "Connect Videolink: ip = %s, port = %d", server.address.c_str(), server.port);
    ReportState("CONNECTING", true);
    client_.Connect(server.address, uint16_t(server.port), stop);
}

void NetStream::StepConnecting(Duration now) {
    const CTcpClient::State state = client_.GetState();
    if (state == CTcpClient::State::Connecting && now < deadline_) return;
    if (state != CTcpClient::State::Connected) return Abandon(now);
    ReportState("CONNECTED", true);
    // Still unencrypted, because Connect has reset both keys.
    client_.Send(JsonWrite({{"context", 0}, {"cmd", int(kKeyExchange)}}, kJsonSpaced));
    Enter(Phase::ExchangingKey, now + kResponseTimeout);
}

// Only reads one message. If there already is another one, the next step reads it.
void NetStream::WaitReply(Phase phase, Duration now) {
    std::string reply;
    if (client_.Recv(reply) > 0) {
        // A complete reply is handled even if the deadline has passed or the peer has already
        // closed the connection. A reply that is not accepted ends the attempt at once.
        if (!(phase == Phase::ExchangingKey ? OnKeyResponse(reply, now) : OnIdentityResponse(reply, now))) Abandon(now);
    } else if (client_.GetState() != CTcpClient::State::Connected || now >= deadline_) {
        Abandon(now);
    }
}

bool NetStream::OnKeyResponse(const std::string &reply, Duration now) {
    const Json response = JsonParse(reply);
    const std::string exchange = JsonGetString(response.get(), "exchange");
    if (JsonGetInt(response.get(), "cmd") != kKeyExchange || exchange.empty()) return false;
    std::vector<uint8_t> key;
    // The sum wraps to 8 bits: with an offset of 3, byte 65 becomes 68, and 254 becomes 1.
    for (const char byte : exchange) key.push_back(uint8_t(byte + service_.config.linkKeyOffset));
    // Both keys must be set before the identity is sent, because the writer encrypts when a
    // message is queued. Setting the receiving key also deciphers data that came in right behind
    // this response.
    client_.SetRecvKey(key);
    client_.SetSendKey(key);
    client_.Send(JsonWrite({{"context", 0},
                            {"cmd", int(kIdentityCheck)},
                            {"identity", "player"},
                            {"sid", service_.sid},
                            {"ruvoid", service_.cuteid}},
                           kJsonSpaced));
    Enter(Phase::CheckingIdentity, now + kResponseTimeout);
    return true;
}

bool NetStream::OnIdentityResponse(const std::string &reply, Duration now) {
    TraceLog::Write(TraceLog::kInfo, "verify: %s", reply.c_str());
    const Json response = JsonParse(reply);
    if (JsonGetInt(response.get(), "cmd") != kIdentityCheck || JsonGetInt(response.get(), "code") != 0) return false;
    // Time outside the phase Verified must not count toward the next heartbeat. The time collected
    // before a disconnection is kept: after 40 s, the next heartbeat follows 20 s after the new
    // verification.
    lastStep_ = now;
    const int64_t time = service_.unixTime();
    // Held until the phase has changed, so that SendOrQueue either adds to pending_ before this
    // loop or sends directly after it. This is also why the phase is set here: Enter would lock
    // the same mutex again.
    std::lock_guard lock(mutex_);
    // A report that is 59 seconds old is still sent; at 60 it is dropped.
    for (const PendingReport &report : std::exchange(pending_, {}))
        if (time - report.time < kMaxReportAge) client_.Send(report.text);
    phase_ = Phase::Verified;
    missedHeartbeats_ = 0;
    hasTimedOut_ = false;
    return true;
}

// A malformed frame is not removed. So no responses to heartbeats arrive anymore, and the link times out.
void NetStream::StepVerified(Duration now) {
    // Runs before the connection is checked, so that messages received before a disconnection are
    // still delivered.
    for (std::string message; client_.PeekSize() > 0 && client_.Recv(message) > 0;) Deliver(std::move(message));
    std::unique_lock lock(mutex_);
    const bool hasTimedOut = hasTimedOut_;
    lock.unlock();
    if (hasTimedOut) ReportState("HTTIMEOUT", false);
    if (hasTimedOut || client_.GetState() != CTcpClient::State::Connected) return Abandon(now);

    // Adds the time since the previous step, and makes this step the new reference.
    sinceHeartbeat_ += now - std::exchange(lastStep_, now);
    if (sinceHeartbeat_ < kHeartbeatPause) return;
    sinceHeartbeat_ = {};
    service_.worker.AddTask(std::make_shared<NetStreamTask>(
        *this, MakeMessage(kHeartbeat), kHeartbeatLimit,
        [this](CallbackId, IAsync_CallbackParam *response) { OnHeartbeat(response != nullptr); }));
}

// The server may only call callbacks that are waiting for a response, and not the others in the table.
void NetStream::Deliver(std::string message) {
    const CallbackId context = JsonGetInt(JsonParse(message).get(), "context");
    // Erasing the id also means that a second response with the same context is ignored. Ids that
    // are not positive are never in the set.
    if (std::lock_guard lock(mutex_); !awaited_.erase(context)) return;
    service_.table.PostCallback(context, std::make_unique<NetStreamCallbackParam>(std::move(message)));
}

void NetStream::OnHeartbeat(bool isAnswered) {
    std::lock_guard lock(mutex_);
    missedHeartbeats_ = isAnswered ? 0 : missedHeartbeats_ + 1;
    // With heartbeats at 60 s and 120 s and a limit of 30 s each, the second miss is noticed at
    // about 150 s. A late answer does not clear the flag; only a new verification does.
    hasTimedOut_ |= missedHeartbeats_ >= kMaxMissedHeartbeats;
}

int NetStream::Request(const std::string &text, CallbackTable::Owner owner, Duration deadline,
                       PlayerCallbackFn function) {
    // Without an owner and a function, nobody waits for a response, so the context is not
    // registered.
    const CallbackId context = owner && function ? JsonGetInt(JsonParse(text).get(), "context") : 0;
    {
        std::lock_guard lock(mutex_);
        if (!isRunning_) return kNotRunning;
        // The id and the callback are registered before the text is sent, because the response may
        // arrive on the link's thread right away.
        if (context > 0) awaited_.insert(context);
    }
    if (context > 0) {
        service_.table.AddOneShotCallback(context, owner,
                                          [this, function](CallbackId id, IAsync_CallbackParam *response) {
                                              // On a timeout the id is still in the set, and has
                                              // to go so that a late response is ignored. For a
                                              // real response, Deliver has already removed it. The
                                              // lock is released before the function runs, so the
                                              // function may call Request.
                                              if (std::lock_guard lock(mutex_); !response) awaited_.erase(id);
                                              function(id, response);
                                          });
        if (deadline > Duration::zero()) service_.table.SetDeadline(context, deadline);
    }
    // If the worker runs this late, the link may be in the handshake of the next connection. Then the text must not be
    // sent, because the connection is not encrypted yet.
    std::lock_guard lock(mutex_);
    // If the text is not sent, the callback remains registered and gets null at its deadline. So a
    // heartbeat that finds the link down counts as missed.
    return phase_ == Phase::Verified ? client_.Send(text) : CTcpClient::kNotConnected;
}

void NetStream::SendStartupTrace(const std::string &report) { SendOrQueue(kStartupReport, report); }

void NetStream::SendStartPlayTrace(const std::string &report) { SendOrQueue(kStartPlayReport, report); }

bool NetStream::SendIntervalTrace(const std::string &report) {
    // Interval reports are not queued. The caller learns from the result that this one was not
    // sent.
    return Request(MakeMessage(kIntervalReport, &report)) == 0;
}

void NetStream::SendOrQueue(int command, const std::string &report) {
    PendingReport message{service_.unixTime(), MakeMessage(command, &report)};
    std::lock_guard lock(mutex_);
    // The phase can still be Verified when the socket has just closed. Send then fails, and the
    // report is queued.
    if (phase_ == Phase::Verified && client_.Send(message.text) == 0) return;
    // Removes expired reports whenever one is added, so that the list does not keep growing during
    // a long disconnection.
    std::erase_if(pending_, [&](const PendingReport &old) { return message.time - old.time >= kMaxReportAge; });
    pending_.push_back(std::move(message));
}

std::string NetStream::MakeMessage(int command, const std::string *report) const {
    // Every message gets its own id, even if no callback will wait for it.
    const CallbackId context = service_.table.NewCallbackId();
    if (!report) return JsonWrite({{"cmd", command}, {"context", context}});
    return JsonWrite({{"cmd", command}, {"context", context}, {"serviceid", kReportService}, {"data", *report}});
}

void NetStream::ReportState(const char *type, bool withFlags) {
    const VideoLinkServer server = GetServer();
    std::string text = Format("[TRACE] (PLAYER_VIDEOLINK) type=%s ruvoid=%d version=%d ip=%s port=%d", type,
                              service_.cuteid, kPlayerVersion, server.address.c_str(), server.port);
    if (withFlags) text += Format(" httpIfFailed=%d httpAlways=%d", server.httpIfFailed, server.httpAlways);
    // Goes through the service's worker and not through the link, because it also reports states
    // in which the link cannot send.
    service_.worker.AddTask(std::make_shared<SendSimpleLogTask>(service_, std::move(text)));
}

NetStream::Phase NetStream::GetPhase() const {
    std::lock_guard lock(mutex_);
    return phase_;
}

VideoLinkServer NetStream::GetServer() const {
    std::lock_guard lock(mutex_);
    // Returns a copy, because the stepping thread may replace the server at any time.
    return server_;
}

} // namespace kivo::lanternplay
