#include "lanternplay/live/session/LiveSession.h"

#include "engine/common/Json.h"
#include "lanternplay/util/PlayerText.h"
#include "lanternplay/util/TraceLog.h"

namespace kivo::lanternplay {

using TraceLog::kInfo;

static constexpr std::string_view kPeerToPeerLine = "wy";

LiveSession::LiveSession(const Dependencies &dependencies, const VideoInfo &video, const ColorEnhanceConfig &colors)
    : service_(dependencies.service), host_(dependencies.host), link_(dependencies.link),
      relay_(dependencies.relay), facts_{.video = video,
                                         .sid = service_.sid,
                                         .vrn = video.vrn.value_or(service_.sid + service_.config.accountSuffix)},
      player_(dependencies.library, relay_, {video.tuning, colors, OnPlayerNotify, OnPlayerFrame, this}) {
    service_.table.RegisterOwner(this);
    StartTimers();
}

LiveSession::~LiveSession() {
    Stop();
    service_.table.UnregisterOwner(this);
}

void LiveSession::Start() {
    facts_.startTime = service_.unixTime();
    const std::string report = MakeStartupReport(facts_);
    SendTrace(report);
    link_.SendStartupTrace(report);
    RequestPlayUrl(facts_.video.vbrname, "");
}

void LiveSession::Stop(const char *logText) {
    state_ = LiveSessionState::Idle;
    context_ = 0;
    ClosePlayer(logText);
    ++play_;
}

void LiveSession::Refresh() {
    if (state_ == LiveSessionState::RequestingUrl && context_ != 0) return;
    lines_.Shuffle();
    facts_.cdn = PickRetryCdn();
    RequestPlayUrl(vbrname_, facts_.cdn);
}

void LiveSession::RequestPlayUrl(const std::string &vbrname, const std::string &cdn) {
    const VideoInfo &video = facts_.video;
    relay_.SetUid(std::to_string(video.cuteid));
    Stop("Close the former player before playing.");
    state_ = LiveSessionState::RequestingUrl;
    askedCdn_ = cdn;
    context_ = service_.table.NewCallbackId();

    std::string url =
        Format("http://%s/video_play_url/%d?vbrmode=1&udp_identy=udp&vrn=%s&src=%s&t=%d&sid=%s&secret=None&uid=%d",
               service_.config.live_cgi_server.c_str(), video.file, facts_.vrn.c_str(), video.src.c_str(),
               int(service_.unixTime() / 1000), facts_.sid.c_str(), video.cuteid);
    if (!vbrname.empty()) url += "&vbrname=" + vbrname;
    if (!cdn.empty() && url.find("cdn=") == url.npos) url += "&cdn=" + cdn;
    TraceLog::Write(kInfo, "video_play_url: url = %s, cdn = %s, context = %d", url.c_str(), cdn.c_str(), context_);
    SendRequest(url, &LiveSession::AsyncCallback_OnGetVideoPlayUrl);
}

void LiveSession::SendRequest(const std::string &url, ResponseHandler onResponse) {
    worker_.AddTask(std::make_shared<HttpTask>(service_, url, context_, this, std::bind_front(onResponse, this)));
}

void LiveSession::AsyncCallback_OnGetVideoPlayUrl(CallbackId context, const HttpTaskCallbackParam &response) {
    if (context != context_)
        return TraceLog::Write(kInfo, "Invalid AsyncCallback_OnGetVideoPlayUrl: context = %d", context);
    context_ = 0;
    TraceLog::Write(kInfo, "video_play_url: status = %d, content = %s", response.status, response.body.c_str());
    if (response.status != response.kOk) return OnLoadError(response.status, Retry::No);
    const std::optional<PlayUrlResponse> offer = ParsePlayUrlResponse(response.body);
    if (!offer) return;

    facts_.host = facts_.stream = "";
    facts_.cdn = offer->cdn;
    facts_.vbr = offer->vbr;
    facts_.video.templateType = offer->templateType.value_or(facts_.video.templateType);
    vbrname_ = offer->vbrname.value_or(vbrname_);
    videourl_ = offer->videourl;
    ipListMode_ = offer->ipListMode;
    lines_.SetLines(offer->cdnList);
    SendVbrList(offer->vbrnameList);

    if (facts_.cdn == kPeerToPeerLine)
        PlayUrlP2P(videourl_);
    else if (service_.config.IsPullAddress(videourl_))
        ParseWsSource();
    else
        PlayUrl(videourl_);
}

void LiveSession::SendVbrList(const std::vector<std::string> &names) {
    host_.SendEvent(common::JsonWrite({{"type", "onGetVbr"}, {"current", vbrname_}, {"list", names}}));
}

// The pull host returns the addresses of the servers that have the stream.
void LiveSession::ParseWsSource() {
    AppendFlagParam(videourl_, ipListMode_ ? "ws_getip" : "get_url");
    context_ = service_.table.NewCallbackId();
    TraceLog::Write(kInfo, "ParseWsSource: context = %d", context_);
    SendRequest(videourl_, &LiveSession::AsyncCallback_OnParseWsSource);
}

void LiveSession::AsyncCallback_OnParseWsSource(CallbackId context, const HttpTaskCallbackParam &response) {
    if (context != context_)
        return TraceLog::Write(kInfo, "Invalid AsyncCallback_OnParseWsSource: context = %d", context);
    const std::string url = TrimChars(response.body, "\r\n");
    TraceLog::Write(kInfo, "OnParseWsSource: status = %d, url = %s, anchor-%d", response.status, url.c_str(),
                    facts_.video.file);
    if (response.status == response.kOk && !url.empty()) {
        if (ipListMode_) addresses_.SplitMultiIpUrl(url);
        videourl_ = ipListMode_ ? addresses_.PickIpUrl() : url;
    }
    PlayUrl(videourl_);
}

} // namespace kivo::lanternplay
