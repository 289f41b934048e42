#include "engine/common/Json.h"
#include "lanternplay/live/session/LiveSession.h"
#include "lanternplay/util/PlayerText.h"
#include "lanternplay/util/TraceLog.h"

namespace kivo::lanternplay {

using TraceLog::kInfo;

void LiveSession::PlayUrl(const std::string &url) {
    context_ = 0;
    TraceLog::Write(kInfo, "PlayUrl: url = %s", url.c_str());
    SplitStreamUrl(url, facts_.host, facts_.stream);
    facts_.stream = GetFileTitle(facts_.stream);
    state_ = LiveSessionState::Opening;
    player_.OpenUrl(url);
}

void LiveSession::PlayUrlP2P(const std::string &url) {
    TraceLog::Write(kInfo, "PlayUrlP2P: url = %s", url.c_str());
    std::string relayHost; // not used, because the relay layer reports its server itself
    SplitStreamUrl(url, relayHost, facts_.stream);
    facts_.stream = GetFileTitle(facts_.stream);

    const int32_t file = facts_.video.file;
    const bool joins = facts_.video.udpJoin && relay_.CanJoin(file);
    ClosePlayer("Close the former player in PlayUrlP2P.");
    player_.OpenP2PPlayer();
    state_ = LiveSessionState::Opening;
    int32_t uid = 0;
    if (!joins) common::ReadNumber(relay_.GetUid(), uid);
    if (!joins) TraceLog::Write(kInfo, "player ruvoid is-%d", uid);
    relay_.AddAnchor(file, this, joins ? nullptr : url.c_str(), uid);
    relay_.SetDelayMode(0);
    player_.ClearLowDelay();
    TraceLog::Write(kInfo,
                    joins ? "PlayUrlP2P: no need 2 subscribe stream, create new anchor-%d"
                          : "PlayUrlP2P: subscribe stream from vp, create new anchor-%d",
                    file);
}

// Close the relay layer first, so that it does not open a new player.
void LiveSession::ClosePlayer(const char *logText) {
    relay_.RemoveAnchor(facts_.video.file);
    player_.Close(logText);
}

// Hot path.
void LiveSession::OnPlayerFrame(void *user, const void *pixels, int width, int height) {
    auto &session = *static_cast<LiveSession *>(user);
    if (session.state_ == LiveSessionState::Playing) session.host_.SendFrame(width, height, pixels);
}

void LiveSession::OnPlayerNotify(void *user, const char *text) {
    auto *session = static_cast<LiveSession *>(user);
    session->PostForThisPlay([session, copy = std::string(text ? text : "")] { session->OnNotify(copy); });
}

// Drops the work if the player has been closed in the meantime. Otherwise its error would be attributed to the next
// CDN.
void LiveSession::PostForThisPlay(std::function<void()> work) {
    service_.table.Post(this, [this, play = play_.load(), work = std::move(work)] {
        if (play == play_) work();
    });
}

void LiveSession::OnNotify(const std::string &text) {
    const common::Json notification = common::JsonParse(text);
    const std::string type = common::JsonGetString(notification.get(), "type");
    if (facts_.statistics.Take(type, notification.get())) return SendLiveInfo();

    TraceLog::Write(kInfo, "Notify: %s", text.c_str());
    if (type == "buffingPercentage" || type == "onBuffering" || type == "stopBuffering") host_.SendEvent(text);
    if (type == "buffingPercentage" && common::JsonGetNumber(notification.get(), "value") >= 100) {
        state_ = LiveSessionState::Playing;
        const std::string report = MakeStartPlayReport(facts_);
        SendTrace(report);
        link_.SendStartPlayTrace(report);
        SendIntervalReport();
    } else if (type == "loadFailed") {
        OnLoadError(0, Retry::OtherLine);
    } else if (type == "playFailed") {
        OnPlayError();
    }
}

void LiveSession::OnLoadError(int code, Retry retry) {
    state_ = LiveSessionState::Failed;
    SendTrace(MakeLoadErrorReport(facts_, code));
    if (retry == Retry::OtherLine && !facts_.cdn.empty())
        SwitchFromFailedLine();
    else
        host_.SendError();
}

void LiveSession::OnPlayError() {
    state_ = LiveSessionState::Failed;
    SendTrace(MakePlayErrorReport(facts_));
    if (!facts_.cdn.empty()) SwitchFromFailedLine();
}

// Also marks the requested CDN as failed. Otherwise, if the service always returns the same CDN, the request would be
// repeated forever. Does not notify the host if there is no other CDN.
void LiveSession::SwitchFromFailedLine() {
    for (const std::string &line : {askedCdn_, facts_.cdn})
        if (!line.empty()) lines_.MarkFailed(line, service_.unixTime());
    const std::string next = PickRetryCdn();
    if (next.empty()) return;
    TraceLog::Write(kInfo, "Retry: cdn = %s", next.c_str());
    facts_.cdn = next;
    RequestPlayUrl(vbrname_, next);
}

// Closing the player destroys the relay layer, which is not possible on the layer's own thread.
void LiveSession::OnP2PStreamClosed(P2PStreamId stream) {
    if (player_.IsStream(stream)) PostForThisPlay([this] { ClosePlayer(""); });
}

void LiveSession::PostP2PNotify(int code, const std::string &text) {
    PostForThisPlay([=, this] { OnP2PNotify(code, text); });
}

void LiveSession::OnP2PNotify(int code, const std::string &text) {
    if (code == kMeshRelayNewAddress) {
        TraceLog::Write(kInfo, "get new vp address in P2P mode");
    } else if (code == kMeshRelayServer) {
        facts_.host = text;
    } else if (code == kMeshRelayNetworkError) {
        TraceLog::Write(kInfo, "newwork error in P2P mode");
        SwitchFromFailedLine();
    }
}

} // namespace kivo::lanternplay
