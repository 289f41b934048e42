#include "engine/common/ByteText.h"
#include "engine/common/Json.h"
#include "lanternplay/live/session/LiveSession.h"
#include "lanternplay/util/PlayerText.h"

namespace kivo::lanternplay {

using namespace std::chrono;

static constexpr auto kHeartbeatPause = 60s, kReportPause = 300s;
static constexpr int kReportSpread = 120; // seconds; spreads the first reports of all viewers of a broadcast

void LiveSession::StartTimers() {
    service_.table.SetTimeout(seconds(std::rand() % kReportSpread), this, [this](auto...) { StartIntervalTimer(); });
    service_.table.SetInterval(kHeartbeatPause, this, [this](auto...) { SendVisitorHeartbeat(); });
}

void LiveSession::StartIntervalTimer() {
    service_.table.SetInterval(kReportPause, this, [this](auto...) {
        if (state_ == LiveSessionState::Playing) SendIntervalReport();
    });
}

void LiveSession::SendTrace(const std::string &report) {
    const std::string url =
        Format("http://%s?t=%d&content=", service_.config.querycgi.c_str(), int(service_.unixTime()));
    service_.worker.AddTask(std::make_shared<HttpTask>(service_, url + common::EncodePercent(report)));
}

void LiveSession::SendIntervalReport() {
    const std::string report = MakeIntervalReport(facts_);
    const bool isTaken = link_.SendIntervalTrace(report);
    const VideoLinkServer server = link_.GetServer();
    if (server.httpAlways || (!isTaken && server.httpIfFailed)) SendTrace(report);
}

void LiveSession::SendVisitorHeartbeat() {
    if (state_ != LiveSessionState::Playing) return;
    service_.worker.AddTask(std::make_shared<HttpTask>(
        service_, Format("http://%s/visitorhb/%d?sid=%s&t=%d&src=%s", service_.config.live_cgi_server.c_str(),
                         facts_.video.file, facts_.sid.c_str(), int(service_.unixTime()), facts_.video.src.c_str())));
}

void LiveSession::SendLiveInfo() {
    host_.SendEvent(
        common::JsonWrite({{"type", "showLiveInfo"}, {"info", MakeLiveInfo(facts_, player_.GetVersion())}}));
}

} // namespace kivo::lanternplay
