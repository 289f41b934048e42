#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// The JSON texts that come from outside, as records. A member that is missing or of another type takes its default.
namespace kivo::lanternplay {

// For the stream library.
struct StreamTuning {
    int canfwd = 1, fwdnew = 1, maxjitter = 3000, minjitter = 600, fwdexttime = 400, maskinterval = 30;
};

// What the host wants to see. As constructed, it stands for a text that is not JSON.
struct VideoInfo {
    bool isValid = false;
    std::string src = "pcsdk", sid, vbrname;
    std::optional<std::string> vrn = ""; // none: it is made from the session id
    int32_t cuteid = 0, file = 0, templateType = 0, roomId = 0, subId = 0, gameType = 0;
    StreamTuning tuning;
    bool udpJoin = false;
};
// Of an address in "playurl" only the query counts: it gives the file and the tuning.
VideoInfo ReadVideoInfo(const std::string &text);

struct ColorEnhanceConfig {
    bool use_dxva = false, enhancer_on = false;
    int saturation_enable = 0, saturation_level = 0;
    int sharpen_enable = 0, sharpen_level = 0;
    int contrast_enable = 0, luma_increment = 0, contrast_level = 0;
};
// The two switches are always this text's; the three groups stay unless it has their stage.
void ParseColorEnhanceConfig(const std::string &text, ColorEnhanceConfig &config);

struct PlayUrlAnswer {
    std::vector<std::string> vbrnameList, cdnList;
    std::string cdn, videourl;
    int vbr = 0;
    std::optional<std::string> vbrname;
    std::optional<int32_t> templateType;
    bool ipListMode = false;
};
// Nothing for what is not JSON.
std::optional<PlayUrlAnswer> ReadPlayUrlAnswer(const std::string &text);

struct VideoLinkServer {
    std::string address;
    int port = 6000;
    // When an interval report also goes over HTTP.
    int httpIfFailed = 1, httpAlways = 1;
};
// Those that have an address and a port.
std::vector<VideoLinkServer> ReadServerList(const std::string &text);

} // namespace kivo::lanternplay
