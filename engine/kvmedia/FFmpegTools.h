#pragma once

#include <optional>
#include <stop_token>
#include <string>
#include <vector>

// FFmpeg's programs, in the folder "ffmpeg_bin" beside this one. Any thread.
namespace kivo::media {

// Empty when it is not there, with or without ".exe".
std::string FindTool(const std::string &name);

// Waits for its end; the first 4095 bytes that it wrote. Nothing when it failed, which the log tells under `task`.
std::optional<std::string> RunTool(const char *task, const std::string &tool, std::vector<std::string> arguments,
                                   std::stop_token stop);

// The file that a script names so, from the root: no tool takes it for an option or an address.
std::string GetInputPath(const std::string &path);
std::string GetOutputPath(const std::string &path);

} // namespace kivo::media
