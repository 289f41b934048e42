#include "lanternplay/live/session/LiveReports.h"

#include "engine/common/Json.h"
#include "engine/common/Truncate.h"
#include "lanternplay/live/service/PlayerConfig.h"
#include "lanternplay/util/PlayerText.h"

namespace kivo::lanternplay {

namespace {

constexpr int kPlayType = 1, kPlayedCode = 200;

enum Notification { kStatistics = 1, kStatistics2 = 2, kOtherParameters = 4 };
struct Counter {
    const char *name;
    int StreamStatistics::*member;
    int notifications; // notifications that contain it
};
#define COUNTER(name, notifications)                                                                                   \
    { #name, &StreamStatistics::name, notifications }
constexpr Counter kCounters[] = {
    COUNTER(state, kStatistics | kStatistics2),
    COUNTER(bufpre, kStatistics | kStatistics2),
    COUNTER(gbufcnt, kStatistics),
    COUNTER(gbufsum, kStatistics),
    COUNTER(gforward, kStatistics),
    COUNTER(gdropframe, kStatistics),
    COUNTER(buflen, kStatistics),
    COUNTER(kbps, kStatistics),
    COUNTER(fps, kStatistics),
    COUNTER(playtime, kStatistics),
    COUNTER(bitrate, kStatistics),
    COUNTER(total_size, kStatistics),
    COUNTER(bufcnt, kStatistics2),
    COUNTER(bufsum, kStatistics2),
    COUNTER(forward, kStatistics2),
    COUNTER(replaybuftime, kStatistics2),
    COUNTER(use_dxva, kOtherParameters),
    COUNTER(src_width, kOtherParameters),
    COUNTER(src_height, kOtherParameters),
    COUNTER(usmLevel, kOtherParameters),
    COUNTER(satLevel, kOtherParameters),
    COUNTER(ctrLevel, kOtherParameters),
    COUNTER(lumaInc, kOtherParameters),
    COUNTER(imageEnhancer, kOtherParameters),
    COUNTER(bufferWaitFirst, kOtherParameters),
};
#undef COUNTER

float Seconds(int milliseconds) { return float(milliseconds) / 1000; }
int WholeConnWait(const PlayFacts &facts) { return kivo::common::TruncateWithin(facts.statistics.connWait); }

// Always contains the default host, regardless of which one is in use.
std::string Address(const PlayFacts &facts) {
    return Format("addr=%s/redirect/video/%d", kDefaultServiceHost, facts.video.file);
}

std::string Room(const PlayFacts &facts) {
    const VideoInfo &video = facts.video;
    return Format("template_type=%d room_id=%d sub_id=%d", video.templateType, video.roomId, video.subId);
}

std::string MakeErrorReport(const char *kind, const PlayFacts &facts, int code, const char *src) {
    return Format("[TRACE] (%s) sid=%s %s connwait=%d code=%d ver=%d src=%s server=%s version=2.0 cdn=%s vbr=%d "
                  "stream=%s ruvoid=%d %s",
                  kind, facts.sid.c_str(), Address(facts).c_str(), WholeConnWait(facts), code, kPlayerVersion, src,
                  facts.host.c_str(), facts.cdn.c_str(), facts.vbr, facts.stream.c_str(), facts.video.cuteid,
                  Room(facts).c_str());
}

} // namespace

bool StreamStatistics::Take(const std::string &type, const cJSON *notification) {
    const int kind = (type == "statistics") * kStatistics | (type == "statistics2") * kStatistics2 |
                     (type == "otherParameters") * kOtherParameters;
    for (const Counter &counter : kCounters)
        if (counter.notifications & kind) this->*counter.member = common::JsonGetInt(notification, counter.name);
    if (kind == kOtherParameters) connWait = common::JsonGetNumber(notification, "conn_wait") / 1e6;
    return kind != 0;
}

std::string MakeStartupReport(const PlayFacts &facts) {
    const VideoInfo &video = facts.video;
    return Format("[TRACE] (PLAYER_STARTUP) sid=%s startup=%d ver=%d src=%s server= version=2.0 vrn=%s ruvoid=%d "
                  "video_ruvoid=%d %s type=%d game_type=%d",
                  facts.sid.c_str(), int(facts.startTime), kPlayerVersion, video.src.c_str(), facts.vrn.c_str(),
                  video.cuteid, video.file, Room(facts).c_str(), kPlayType, video.gameType);
}

std::string MakeStartPlayReport(const PlayFacts &facts) {
    return Format("[TRACE] (PLAYER_STARTPLAY) sid=%s %s vbr=%d buf1st= connwait=%d code=%d stagevideo=false src=ruvo "
                  "server=%s version=%d cdn=%s stream=%s vrn=%s ruvoid=%d %s",
                  facts.sid.c_str(), Address(facts).c_str(), facts.vbr, WholeConnWait(facts), kPlayedCode,
                  facts.host.c_str(), kPlayerVersion, facts.cdn.c_str(), facts.stream.c_str(), facts.vrn.c_str(),
                  facts.video.cuteid, Room(facts).c_str());
}

std::string MakeIntervalReport(const PlayFacts &facts) {
    const StreamStatistics &statistics = facts.statistics;
    return Format("[TRACE] (PLAYER_INTERVAL) sid=%s live=1 %s state=%d bufpre=%.2f bufsum=%.2f reconn=0 forward=%d "
                  "bufcnt=%d buflen=%.2f buftime=%.2f kbps=%d playtime=%d gbufcnt=%d gbufsum=%.2f greconn=0 "
                  "gforward=%d src=%s server=%s version=%d cdn=%s vbr=%d stream=%s vrn=%s ruvoid=%d %s type=%d "
                  "game_type=%d",
                  facts.sid.c_str(), Address(facts).c_str(), statistics.state, Seconds(statistics.bufpre),
                  Seconds(statistics.bufsum), statistics.forward, statistics.bufcnt, Seconds(statistics.buflen),
                  Seconds(statistics.replaybuftime), statistics.kbps, statistics.playtime, statistics.gbufcnt,
                  Seconds(statistics.gbufsum), statistics.gforward, facts.video.src.c_str(), facts.host.c_str(),
                  kPlayerVersion, facts.cdn.c_str(), facts.vbr, facts.stream.c_str(), facts.vrn.c_str(),
                  facts.video.cuteid, Room(facts).c_str(), kPlayType, facts.video.gameType);
}

std::string MakeLoadErrorReport(const PlayFacts &facts, int code) {
    return MakeErrorReport("PLAYER_LOADERROR", facts, code, "ruvo");
}

std::string MakePlayErrorReport(const PlayFacts &facts) {
    return MakeErrorReport("PLAYER_PLAYERROR", facts, 0, facts.video.src.c_str());
}

std::string MakeLiveInfo(const PlayFacts &facts, const std::string &libraryVersion) {
    const StreamStatistics &statistics = facts.statistics;
    const StreamTuning &tuning = facts.video.tuning;
    return Format("cdn: %s\r\nip: %s\r\ndxva: %d\r\nimgEnhancer: %d\r\nfps: %d\r\nbufferWaitFirst:%d\r\nvbr: %d\r\n"
                  "bufferCount: %d\r\ntime: %d\r\nbufferLength: %d\r\nconnWait: %.2f\r\nbufferTime: %d\r\n"
                  "dropFrames: %d\r\ngbufferTime: %d\r\ndownloadKBPS: %d\r\nforwardCount: %d\r\nsrcDim: %dx%d,\r\n"
                  "canfwd: %d\r\nfwdnew: %d\r\nfwdexttime: %d\r\nperiod: %d\r\nminJitter: %d\r\nmaxJitter: %d\r\n"
                  "version: %s\r\n",
                  facts.cdn.c_str(), facts.host.substr(0, facts.host.find(':')).c_str(), statistics.use_dxva,
                  statistics.imageEnhancer, statistics.fps, statistics.bufferWaitFirst, statistics.bitrate,
                  statistics.gbufcnt, statistics.playtime, statistics.buflen, statistics.connWait, statistics.bufpre,
                  statistics.gdropframe, statistics.gbufsum, statistics.kbps / 8, statistics.gforward,
                  statistics.src_width, statistics.src_height, tuning.canfwd, tuning.fwdnew, tuning.fwdexttime,
                  tuning.maskinterval, tuning.minjitter, tuning.maxjitter, libraryVersion.c_str());
}

} // namespace kivo::lanternplay
