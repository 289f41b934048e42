#pragma once

#include <optional>
#include <stop_token>
#include <string>
#include <vector>

// Runs FFmpeg's programs, which are in the folder "ffmpeg_bin" next to the client. Thread-safe.
namespace kivo::media {

// Returns the path of a program, with or without ".exe". Empty if it does not exist.
std::string FindTool(const std::string &name);

// Runs a program, waits for its end, and returns the first 4095 bytes of its output. If the program fails, logs that
// with the name `task`, and returns nothing.
std::optional<std::string> RunTool(const char *task, const std::string &tool, std::vector<std::string> arguments,
                                   std::stop_token stop);

// Convert a path from a script to an absolute path, so that no program mistakes it for an option or a URL.
std::string GetInputPath(const std::string &path);
std::string GetOutputPath(const std::string &path);

} // namespace kivo::media
