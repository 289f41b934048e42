#pragma once

#include "lanternplay/live/service/Answers.h"

struct cJSON;

// The lines in which a session tells the service, and its host, how the play goes. None is ever cut.
namespace kivo::lanternplay {

// As the stream library has told them last, and by its names. They last from one play to the next.
struct StreamStatistics {
    int bufcnt = 0, bufsum = 0, forward = 0, bufpre = 0, gbufcnt = 0, gbufsum = 0, gforward = 0, gdropframe = 0;
    int state = 0, buflen = 0, kbps = 0, fps = 0, playtime = 0, bitrate = 0, replaybuftime = 0, bufferWaitFirst = 0;
    int use_dxva = 0, src_width = 0, src_height = 0, imageEnhancer = 0, usmLevel = 0, satLevel = 0, ctrLevel = 0;
    int lumaInc = 0, total_size = 0;
    double connWait = 0; // seconds

    // False for a type of notification that carries none.
    bool Take(const std::string &type, const cJSON *notification);
};

// All that the reports are made of.
struct PlayFacts {
    VideoInfo video;
    std::string sid, vrn;
    int64_t startTime = 0;
    int vbr = 0;
    std::string cdn;          // the line
    std::string host, stream; // of the address that was played last
    StreamStatistics statistics;
};

std::string MakeStartupReport(const PlayFacts &facts);
std::string MakeStartPlayReport(const PlayFacts &facts);
std::string MakeIntervalReport(const PlayFacts &facts);
std::string MakeLoadErrorReport(const PlayFacts &facts, int code);
std::string MakePlayErrorReport(const PlayFacts &facts);
// For people, a line an item.
std::string MakeLiveInfo(const PlayFacts &facts, const std::string &libraryVersion);

} // namespace kivo::lanternplay
