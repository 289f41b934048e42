#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// Parse JSON texts from outside. If a member is missing or has another type, it gets its default value.
namespace kivo::lanternplay {

// Settings for the stream library.
struct StreamTuning {
    int canfwd = 1, fwdnew = 1, maxjitter = 3000, minjitter = 600, fwdexttime = 400, maskinterval = 30;
};

// What the host wants to play. The default values represent a text that is not valid JSON.
struct VideoInfo {
    bool isValid = false;
    std::string src = "pcsdk", sid, vbrname;
    std::optional<std::string> vrn = ""; // empty optional: derived from the session id
    int32_t cuteid = 0, file = 0, templateType = 0, roomId = 0, subId = 0, gameType = 0;
    StreamTuning tuning;
    bool udpJoin = false;
};
// If "playurl" is set, the file and the tuning come from its query; the rest of the URL is ignored.
VideoInfo ReadVideoInfo(const std::string &text);

struct ColorEnhanceConfig {
    bool use_dxva = false, enhancer_on = false;
    int saturation_enable = 0, saturation_level = 0;
    int sharpen_enable = 0, sharpen_level = 0;
    int contrast_enable = 0, luma_increment = 0, contrast_level = 0;
};
// Always sets the two switches from this text. Only changes the three groups of settings if the text has their section.
void ParseColorEnhanceConfig(const std::string &text, ColorEnhanceConfig &config);

struct PlayUrlResponse {
    std::vector<std::string> vbrnameList, cdnList;
    std::string cdn, videourl;
    int vbr = 0;
    std::optional<std::string> vbrname;
    std::optional<int32_t> templateType;
    bool ipListMode = false;
};
// Returns nothing if the text is not valid JSON.
std::optional<PlayUrlResponse> ParsePlayUrlResponse(const std::string &text);

struct VideoLinkServer {
    std::string address;
    int port = 6000;
    // Whether interval reports are also sent over HTTP: if the link has failed, or always.
    int httpIfFailed = 1, httpAlways = 1;
};
// Returns the servers that have an address and a port.
std::vector<VideoLinkServer> ReadServerList(const std::string &text);

} // namespace kivo::lanternplay
