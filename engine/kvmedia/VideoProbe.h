#pragma once

#include <cstdint>
#include <optional>
#include <stop_token>
#include <string>

// Uses ffprobe to get information about the first video stream of a file or an "http" URL. Thread-safe. Waits for the
// program.
namespace kivo::media {

struct VideoInfo {
    int32_t width = 0, height = 0; // as it is shown: upright, in square pixels
    int32_t duration = 0;          // milliseconds
    int32_t bitrate = 0;           // kbit/s
    bool hasSquarePixels = true;   // in the file

    bool IsComplete() const { return width > 0 && height > 0 && duration != 0; }
    bool operator==(const VideoInfo &) const = default;
};

// Missing values are 0. If there is no report, logs an error and returns nothing.
std::optional<VideoInfo> RunVideoProbe(const std::string &path, std::stop_token stop = {});
std::optional<VideoInfo> ReadProbeReport(const std::string &json);

// Returns nothing if the information is incomplete.
std::optional<VideoInfo> RetrieveVideoInfo(const std::string &path);

} // namespace kivo::media
