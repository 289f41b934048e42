#include "lanternplay/live/service/StartUp.h"

#include "engine/common/WholeFile.h"
#include "lanternplay/live/service/HttpTask.h"
#include "lanternplay/util/PlayerText.h"
#include "lanternplay/util/TraceLog.h"
#include "platform/Settings.h"

namespace kivo::lanternplay {

namespace {

constexpr size_t kMaxSidLength = 1023;

std::string LoadSid() {
    const std::optional<std::string> saved = platform::ReadSetting(kPlayerSettings, "SID");
    if (!saved) return {};
    const std::string sid = saved->substr(0, std::min(saved->find('\0'), kMaxSidLength));
    TraceLog::Write(TraceLog::kInfo, "sid = %s", sid.c_str());
    return sid;
}

void SaveSid(const std::string &sid) { platform::WriteSetting(kPlayerSettings, "SID", sid); }

} // namespace

std::string ObtainSid(const LiveService &service, const VideoInfo &info, std::stop_token stop) {
    if (std::string known = info.sid.empty() ? LoadSid() : info.sid; !known.empty()) return known;
    const std::string url = Format("http://%s/sid?sid=&t=%d&src=%s", service.config.live_cgi_server.c_str(),
                                   int(service.unixTime() / 1000), info.isValid ? info.src.c_str() : "");
    TraceLog::Write(TraceLog::kInfo, "Get sid: url = %s", url.c_str());
    HttpTask request(service, url);
    request.Run(stop);
    const HttpTaskCallbackParam &response = request.GetResponse();
    if (response.status != response.kOk || response.result != 0) return {};
    TraceLog::Write(TraceLog::kInfo, "Get sid: sid = %s", response.body.c_str());
    SaveSid(response.body);
    return response.body;
}

ColorEnhanceConfig ObtainColorEnhanceConfig(const LiveService &service, int32_t file, const std::string &folder,
                                            std::stop_token stop) {
    HttpTask request(service, Format("picenhparam?version=%d&tag=%d&livetype=game", kPlayerVersion, file));
    request.Run(stop);
    ColorEnhanceConfig config;
    ParseColorEnhanceConfig(request.GetResponse().body, config);
    if (std::string own; common::ReadWholeFile(folder + "/ImageEnhancer.conf", own) && !own.empty())
        ParseColorEnhanceConfig(own, config);
    TraceLog::Write(TraceLog::kInfo, "ColorEnhanceConfig: %s", request.GetResponse().body.c_str());
    return config;
}

} // namespace kivo::lanternplay
