#include "lanternplay/live/service/JsonMessages.h"

#include "engine/common/Json.h"
#include "lanternplay/util/PlayerText.h"

namespace kivo::lanternplay {

using namespace common;

namespace {

constexpr int kUdpJoin = 2;

std::optional<std::string> FindString(const cJSON *object, const char *name) {
    const char *text = cJSON_GetStringValue(cJSON_GetObjectItem(object, name));
    return text ? std::optional<std::string>(text) : std::nullopt;
}

} // namespace

VideoInfo ReadVideoInfo(const std::string &text) {
    const Json document = JsonParse(text);
    const cJSON *root = document.get();
    if (!root) return {};
    VideoInfo info{.isValid = true,
                   .src = JsonGetString(root, "src", VideoInfo().src),
                   .sid = JsonGetString(root, "sid"),
                   .vbrname = JsonGetString(root, "vbrname"),
                   .vrn = FindString(root, "vrn"),
                   .cuteid = JsonGetInt(root, "cuteid"),
                   .templateType = JsonGetInt(root, "transformer"),
                   .roomId = JsonGetInt(root, "roomid"),
                   .subId = JsonGetInt(root, "channelid"),
                   .gameType = JsonGetInt(root, "gametype"),
                   .udpJoin = JsonGetInt(root, "udp", kUdpJoin) == kUdpJoin};

    const std::string playurl = JsonGetString(root, "playurl");
    const NamedValues query = ParseQuery(playurl);
    for (const auto &[name, value] : {std::pair("file", &info.file),
                                      {"canfwd", &info.tuning.canfwd},
                                      {"fwdnew", &info.tuning.fwdnew},
                                      {"maxjitter", &info.tuning.maxjitter},
                                      {"minjitter", &info.tuning.minjitter},
                                      {"fwdexttime", &info.tuning.fwdexttime},
                                      {"maskinterval", &info.tuning.maskinterval}}) {
        if (playurl.empty())
            *value = JsonGetInt(root, name, *value);
        else if (const auto found = query.find(name); found != query.end())
            *value = common::ReadClamped(found->second);
    }
    return info;
}

void ParseColorEnhanceConfig(const std::string &text, ColorEnhanceConfig &config) {
    const Json document = JsonParse(text);
    config.use_dxva = JsonGetInt(document.get(), "use_dxva") != 0;
    config.enhancer_on = false;
    const cJSON *stage = cJSON_GetObjectItem(document.get(), "pic_enh_stage_4");
    if (!cJSON_IsObject(stage)) return;
    const auto read = [stage](const char *group, const char *name, int otherwise) {
        return JsonGetInt(cJSON_GetObjectItem(stage, group), name, otherwise);
    };
    // The service uses these spellings.
    config.saturation_enable = read("AdjustSaturation", "enable", 0);
    config.saturation_level = read("AdjustSaturation", "level", 2);
    config.sharpen_enable = read("UsmSharpen", "enable", 0);
    config.sharpen_level = read("UsmSharpen", "level", 4);
    config.contrast_enable = read("AdjustLuamAndContrast", "enable", 0);
    config.luma_increment = read("AdjustLuamAndContrast", "increament", 0);
    config.contrast_level = read("AdjustLuamAndContrast", "contrastLevel", 4);
    config.enhancer_on = config.saturation_enable == 1 || config.sharpen_enable == 1 || config.contrast_enable == 1;
}

std::optional<PlayUrlResponse> ParsePlayUrlResponse(const std::string &text) {
    const Json document = JsonParse(text);
    const cJSON *root = document.get();
    if (!root) return std::nullopt;
    const cJSON *transformer = cJSON_GetObjectItem(root, "transformer_id");
    return PlayUrlResponse{.vbrnameList = JsonGetStrings(cJSON_GetObjectItem(root, "vbrname_list")),
                           .cdnList = JsonGetStrings(cJSON_GetObjectItem(root, "cdn_list")),
                           .cdn = JsonGetString(root, "cdn_sel"),
                           .videourl = TrimChars(JsonGetString(root, "videourl"), "\r\n"),
                           .vbr = JsonGetInt(root, "vbr_sel"),
                           .vbrname = FindString(root, "vbrname_sel"),
                           .templateType =
                               cJSON_IsNumber(transformer) ? std::optional(transformer->valueint) : std::nullopt,
                           .ipListMode = JsonGetInt(root, "multiplyIpReq") == 0};
}

std::vector<VideoLinkServer> ReadServerList(const std::string &text) {
    const Json document = JsonParse(text);
    const cJSON *list = cJSON_GetObjectItem(document.get(), "svrAddrList");
    std::vector<VideoLinkServer> servers;
    for (const cJSON *entry = cJSON_IsArray(list) ? list->child : nullptr; entry; entry = entry->next) {
        if (!cJSON_IsArray(entry)) continue;
        VideoLinkServer server{JsonGetFirstString(entry), JsonGetArrayInt(entry, 1), JsonGetArrayInt(entry, 2, 1),
                               JsonGetArrayInt(entry, 3, 1)};
        if (!server.address.empty() && server.port != 0) servers.push_back(std::move(server));
    }
    return servers;
}

} // namespace kivo::lanternplay
