#include "engine/kvmedia/VideoProbe.h"

#include "engine/kvmedia/FFmpegTools.h"
#include "engine/video/VideoLog.h"

#include <cjson/cJSON.h>

#include <charconv>

namespace kivo::media {

namespace {

std::string_view NameOf(const cJSON &member) { return member.string ? member.string : ""; }
std::string_view TextOf(const cJSON &member) { return cJSON_IsString(&member) ? member.valuestring : ""; }

template <class Number>
std::optional<Number> ReadNumber(std::string_view text) {
    Number value;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), value);
    return error == std::errc() && end == text.end() ? std::optional(value) : std::nullopt;
}

int32_t Truncate(double value) { return std::abs(value) <= INT32_MAX ? int32_t(value) : 0; }

// "-01:02:03.456789", in milliseconds; 0 when it is something else.
int32_t ReadTimeLength(std::string_view text) {
    const bool isNegative = text.starts_with('-');
    text.remove_prefix(isNegative);
    double total = 0;
    for (const double unit : {3'600'000, 60'000, 1000}) {
        const std::string_view field = text.substr(0, text.find_first_of(":-,."));
        const auto count = ReadNumber<uint32_t>(field);
        if (!count) return 0;
        total += *count * unit;
        text.remove_prefix(std::min(field.size() + 1, text.size()));
    }
    if (text.find_first_not_of("0123456789") != text.npos) return 0;
    total += *ReadNumber<int>((std::string(text) + "000").substr(0, 3));
    return Truncate(isNegative ? -total : total);
}

void ReadMember(const cJSON &member, VideoInfo &info) {
    const std::string_view name = NameOf(member);
    if (name == "width") info.width = member.valueint;
    if (name == "height") info.height = member.valueint;
    if (name == "bit_rate") info.bitrate = Truncate(double(ReadNumber<uint64_t>(TextOf(member)).value_or(0) / 1000));
    if (name == "duration" && !info.duration)
        info.duration = Truncate(ReadNumber<float>(TextOf(member)).value_or(0) * 1000);
    if (name == "tags" && !info.duration && cJSON_IsObject(&member))
        for (const cJSON *tag = member.child; tag; tag = tag->next)
            if (NameOf(*tag) == "DURATION") info.duration = ReadTimeLength(TextOf(*tag));
}

} // namespace

std::optional<VideoInfo> ReadProbeReport(const std::string &json) {
    const std::unique_ptr<cJSON, decltype(&cJSON_Delete)> report(cJSON_Parse(json.c_str()), cJSON_Delete);
    if (!report) {
        LogError("Json parse error: %s", json.c_str());
        return std::nullopt;
    }
    VideoInfo info;
    const cJSON *streams = report->child;
    if (cJSON_IsArray(streams) && NameOf(*streams) == "streams" && streams->child)
        for (const cJSON *member = streams->child->child; member; member = member->next) ReadMember(*member, info);
    return info;
}

std::optional<VideoInfo> RunVideoProbe(const std::string &path, std::stop_token stop) {
    const std::string tool = FindTool("ffprobe");
    if (tool.empty()) {
        LogError("Can't find ffprobe.exe");
        return std::nullopt;
    }
    const std::optional<std::string> report = RunTool(
        "ffprobe", tool,
        {"-v", "quiet", "-print_format", "json", "-show_streams", "-select_streams", "v:0", "-i", AbsolutePath(path)},
        stop);
    if (!report) return std::nullopt;
    if (!report->empty()) return ReadProbeReport(*report);
    LogError("PeekNamedPipe error or pipeline empty.");
    return std::nullopt;
}

std::optional<VideoInfo> RetrieveVideoInfo(const std::string &path) {
    const std::optional<VideoInfo> info = RunVideoProbe(path);
    return info && info->IsComplete() ? info : std::nullopt;
}

} // namespace kivo::media
