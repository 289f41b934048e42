/*
 * Runs ffprobe on the first video stream and turns its JSON report into sizes, duration and bit
 * rate. RunVideoProbe builds the command line and passes the output to ReadProbeReport, which
 * finds the stream for ReadStream. A value that cannot be read does not stop the rest, so callers
 * that need a full answer use RetrieveVideoInfo, which rejects incomplete ones.
 */
#include "engine/kvmedia/VideoProbe.h"

#include "engine/common/Json.h"
#include "engine/common/NumberText.h"
#include "engine/kvmedia/FFmpegTools.h"
#include "engine/video/PictureShape.h"
#include "engine/video/VideoLog.h"

namespace kivo::media {

using common::JsonGetInt;
using common::JsonGetString;
using common::ParseNumber;
using namespace std::string_view_literals;

namespace {

// A cast of a double outside the range of int32_t is undefined, so such values become 0. NaN does
// too, because its comparison is false.
int32_t Truncate(double value) { return std::abs(value) <= INT32_MAX ? int32_t(value) : 0; }

// Converts a time such as "-01:02:03.456789" to milliseconds. 0 if the text is anything else.
int32_t ReadTimeLength(std::string_view text) {
    const bool isNegative = text.starts_with('-');
    text.remove_prefix(isNegative);
    double total = 0;
    // For "01:02:03.456789" this adds 3'600'000 + 120'000 + 3000, and leaves "456789" as the
    // fraction.
    for (const double unit : {3'600'000, 60'000, 1000}) {
        const std::string_view field = text.substr(0, text.find_first_of(":-,."));
        const auto count = ParseNumber<uint32_t>(field);
        if (!count) return 0;
        total += *count * unit;
        text.remove_prefix(std::min(field.size() + 1, text.size()));
    }
    if (text.find_first_not_of("0123456789") != text.npos) return 0;
    // Padding makes the fraction exactly three digits: "5" becomes "500", "456789" becomes "456",
    // and an empty one "000". The check before it lets nothing but digits through, so the number
    // can be read.
    total += *ParseNumber<int>((std::string(text) + "000").substr(0, 3));
    return Truncate(isNegative ? -total : total);
}

int32_t ReadMilliseconds(std::string_view seconds) { return Truncate(ParseNumber<float>(seconds).value_or(0) * 1000); }

// Whether the picture must be rotated by 90 degrees. Phones store upright videos like this.
bool IsRotated(const cJSON &stream) {
    const cJSON *const list = cJSON_GetObjectItem(&stream, "side_data_list");
    // A rotation by -90 or 270 swaps the sides too, while 180 keeps them.
    for (const cJSON *entry = cJSON_IsArray(list) ? list->child : nullptr; entry; entry = entry->next)
        if (std::abs(JsonGetInt(entry, "rotation")) % 180 == 90) return true;
    return false;
}

// `shape` is the aspect ratio of a pixel, such as "16:11".
PictureSize ToSquarePixels(PictureSize decoded, const std::string &shape) {
    const size_t colon = shape.find(':');
    if (colon == shape.npos) return decoded;
    const auto read = [](const std::string &number) { return ParseNumber<int>(number).value_or(0); };
    return media::ToSquarePixels(decoded, read(shape.substr(0, colon)), read(shape.substr(colon + 1)));
}

VideoInfo ReadStream(const cJSON &stream) {
    const PictureSize decoded{JsonGetInt(&stream, "width"), JsonGetInt(&stream, "height")};
    const PictureSize shown = ToSquarePixels(decoded, JsonGetString(&stream, "sample_aspect_ratio"));
    // The comparison comes before the swap below, so a rotation does not count as non-square
    // pixels.
    VideoInfo info{.width = shown.width, .height = shown.height, .hasSquarePixels = shown == decoded};
    if (IsRotated(stream)) std::swap(info.width, info.height);
    info.bitrate = Truncate(double(ParseNumber<uint64_t>(JsonGetString(&stream, "bit_rate")).value_or(0) / 1000));
    info.duration = ReadMilliseconds(JsonGetString(&stream, "duration"));
    if (info.duration) return info;
    // In Matroska files, this tag is the end of the stream.
    const int32_t end = ReadTimeLength(JsonGetString(cJSON_GetObjectItem(&stream, "tags"), "DURATION"));
    const int32_t start = ReadMilliseconds(JsonGetString(&stream, "start_time"));
    // With a start of 500 and an end of 10500 the duration is 10000. A start that is not between 0
    // and the end is ignored.
    info.duration = start > 0 && start < end ? end - start : end;
    return info;
}

} // namespace

std::optional<VideoInfo> ReadProbeReport(const std::string &json) {
    const common::Json report = common::JsonParse(json);
    if (!report) {
        LogError("Json parse error: %s", json.c_str());
        return std::nullopt;
    }
    // The first member of the report must be the array of streams. Without a stream in it, the
    // result is a default VideoInfo rather than nothing.
    const cJSON *streams = report->child;
    const bool hasStream =
        cJSON_IsArray(streams) && streams->string && streams->string == "streams"sv && streams->child;
    return hasStream ? ReadStream(*streams->child) : VideoInfo();
}

std::optional<VideoInfo> RunVideoProbe(const std::string &path, std::stop_token stop) {
    const std::string tool = FindTool("ffprobe");
    if (tool.empty()) {
        LogError("Can't find ffprobe.exe");
        return std::nullopt;
    }
    std::vector<std::string> arguments{"-v", "quiet", "-print_format", "json", "-show_streams", "-select_streams",
                                       "v:0"};
    const bool isAddress = path.starts_with("http://") || path.starts_with("https://");
    // ffprobe applies an option to the input that follows it, so this must stay before -i.
    if (isAddress) arguments.insert(arguments.end(), {"-rw_timeout", "5000000"}); // time-out in microseconds
    arguments.insert(arguments.end(), {"-i", isAddress ? path : GetInputPath(path)});
    const std::optional<std::string> report = RunTool("ffprobe", tool, arguments, stop);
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
