#pragma once

#include <cstdint>
#include <optional>
#include <stop_token>
#include <string>

// What ffprobe knows of the first video stream of a file or an "http" address. Any thread; it waits for the program.
namespace kivo::media {

struct VideoInfo {
    int32_t width = 0, height = 0; // as it is shown: upright, in square pixels
    int32_t duration = 0;          // milliseconds
    int32_t bitrate = 0;           // kbit/s
    bool hasSquarePixels = true;   // in the file

    bool IsComplete() const { return width > 0 && height > 0 && duration != 0; }
    bool operator==(const VideoInfo &) const = default;
};

// 0 for what the report does not tell. Nothing, with an error in the log, when there is no report.
std::optional<VideoInfo> RunVideoProbe(const std::string &path, std::stop_token stop = {});
std::optional<VideoInfo> ReadProbeReport(const std::string &json);

// Only what is complete.
std::optional<VideoInfo> RetrieveVideoInfo(const std::string &path);

} // namespace kivo::media
