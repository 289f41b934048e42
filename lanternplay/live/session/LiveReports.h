#pragma once

#include "lanternplay/live/service/JsonMessages.h"

struct cJSON;

// Texts with which a session reports its playback to the service and to the host. They are never truncated.
namespace kivo::lanternplay {

// The latest values from the stream library, with its names. They are kept for the next playback.
struct StreamStatistics {
    int bufcnt = 0, bufsum = 0, forward = 0, bufpre = 0, gbufcnt = 0, gbufsum = 0, gforward = 0, gdropframe = 0;
    int state = 0, buflen = 0, kbps = 0, fps = 0, playtime = 0, bitrate = 0, replaybuftime = 0, bufferWaitFirst = 0;
    int use_dxva = 0, src_width = 0, src_height = 0, imageEnhancer = 0, usmLevel = 0, satLevel = 0, ctrLevel = 0;
    int lumaInc = 0, total_size = 0;
    double connWait = 0; // in seconds

    // Returns false if this type of notification contains no statistics.
    bool Take(const std::string &type, const cJSON *notification);
};

// All data for the reports.
struct PlayFacts {
    VideoInfo video;
    std::string sid, vrn;
    int64_t startTime = 0;
    int vbr = 0;
    std::string cdn;          // the CDN
    std::string host, stream; // from the URL that was played last
    StreamStatistics statistics;
};

std::string MakeStartupReport(const PlayFacts &facts);
std::string MakeStartPlayReport(const PlayFacts &facts);
std::string MakeIntervalReport(const PlayFacts &facts);
std::string MakeLoadErrorReport(const PlayFacts &facts, int code);
std::string MakePlayErrorReport(const PlayFacts &facts);
// A readable text with one line per value.
std::string MakeLiveInfo(const PlayFacts &facts, const std::string &libraryVersion);

} // namespace kivo::lanternplay
