/*
 * Feeds one arbitrary text to the parsers of service answers, settings and stream addresses, then
 * builds the reports and the live info from whatever they extracted. Apart from crashes, it checks
 * one rule: a server list never yields an entry without an address or port.
 */
#include "engine/common/Json.h"
#include "lanternplay/live/session/LineChoice.h"
#include "lanternplay/live/session/LiveReports.h"
#include "tests/support/Fuzz.h"

using namespace kivo::lanternplay;

std::vector<std::string> FuzzSeeds() {
    return {
        R"({"playurl": "x://y?file=12&minjitter=5", "src": "s", "vrn": "v", "cuteid": 7, "udp": 2})",
        R"({"use_dxva": 1, "pic_enh_stage_4": {"UsmSharpen": {"enable": 1, "level": 3}}})",
        R"({"cdn_list": ["a"], "vbrname_list": ["b"], "cdn_sel": "a", "transformer_id": 1, "videourl": "http://h/s"})",
        R"({"svrAddrList": [["1.2.3.4", 6000, 1, 0], ["h", 1]]})",
        R"({"conn_wait": 2e300, "bufpre": 1234, "kbps": -1e30})",
        "http://1.2.3.4/5.6.7.8/host/live/a.flv?k=1"};
}

// Passes each text to all readers.
void FuzzOne(std::span<const uint8_t> input) {
    const std::string text(input.begin(), input.end());
    ColorEnhanceConfig colors;
    ParseColorEnhanceConfig(text, colors);
    for (const VideoLinkServer &server : ReadServerList(text))
        if (server.address.empty() || server.port == 0) std::abort();

    PlayFacts facts{.video = ReadVideoInfo(text)};
    const std::optional<PlayUrlResponse> answer = ParsePlayUrlResponse(text);
    AddressChoice addresses;
    addresses.SplitMultiIpUrl(text);
    // If the text is no valid answer, it is tried as a plain stream address instead, so both kinds
    // of seed reach the splitting. This fills the host and stream before the reports use them.
    SplitStreamUrl(answer ? answer->videourl : addresses.PickIpUrl(), facts.host, facts.stream);
    for (const char *type : {"statistics", "otherParameters"})
        facts.statistics.Take(type, kivo::common::JsonParse(text).get());
    MakeStartPlayReport(facts);
    MakeIntervalReport(facts);
    MakeLiveInfo(facts, "");
}
