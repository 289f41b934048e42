#pragma once

#include "platform/Process.h"

#include <sstream>
#include <stdexcept>

// Generates video files with ffmpeg while the test runs.
namespace kivo::tests {

// Runs ffmpeg with these options, separated by spaces. Returns the path.
inline std::string MakeClip(const std::string &path, const std::string &options) {
    std::vector<std::string> arguments{"/usr/bin/env", "ffmpeg", "-v", "error", "-y"};
    std::istringstream words(options);
    for (std::string word; words >> word;) arguments.push_back(word);
    arguments.push_back(path);
    const platform::ProgramResult result = platform::RunProgram(arguments, 1000);
    if (result.startError || result.exitCode) throw std::runtime_error("No clip " + path + ": " + result.output);
    return path;
}

// Marks an MP4 file as filmed with a rotated phone: players must show the decoded pixel (x, y) at (ax + cy, bx + dy).
inline std::string TurnClip(std::string clip, int a, int b, int c, int d) {
    const size_t matrix = clip.find("tkhd") + 44;
    const int elements[] = {a, b, 0, c, d};
    for (size_t i = 0; i < 5; ++i)
        clip.replace(matrix + 4 * i, 2, elements[i] < 0 ? "\xFF\xFF" : std::string{'\0', char(elements[i])});
    return clip;
}

// ffmpeg options for a video input with 25 frames per second. Each frame is a shade of gray that encodes its number. At
// most 32 frames.
inline std::string CountingPictures(int count, const std::string &size = "64x48") {
    return " -f lavfi -i color=r=25:s=" + size +
           ",format=gbrp,geq=r=8*N:g=8*N:b=8*N,format=yuv420p,trim=end_frame=" + std::to_string(count) + " ";
}
inline int NumberOfPicture(const uint8_t *pixel) { return (pixel[1] + 4) / 8; }

// ffmpeg options for a sound input. `channels` has one expression of the time t for each channel, separated by '|'.
inline std::string Sound(const std::string &channels, double seconds, int rate = 48000) {
    return " -f lavfi -i aevalsrc=" + channels + ":s=" + std::to_string(rate) + ":d=" + std::to_string(seconds) + " ";
}

} // namespace kivo::tests
