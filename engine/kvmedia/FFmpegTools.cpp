#include "engine/kvmedia/FFmpegTools.h"

#include "engine/video/VideoLog.h"
#include "platform/Files.h"
#include "platform/Process.h"

#include <filesystem>

namespace kivo::media {

namespace fs = std::filesystem;

std::string FindTool(const std::string &name) {
    const fs::path program = platform::ProgramPath();
    if (program.empty()) {
        LogError("Failed to get module file name.");
        return {};
    }
    for (const char *ending : {"", ".exe"}) {
        const fs::path tool = program.parent_path() / "ffmpeg_bin" / (name + ending);
        if (std::error_code ignored; fs::exists(tool, ignored)) return tool;
    }
    return {};
}

std::optional<std::string> RunTool(const char *task, const std::string &tool, std::vector<std::string> arguments,
                                   std::stop_token stop) {
    constexpr size_t kOutputLimit = 4095;
    arguments.insert(arguments.begin(), tool);
    platform::ProgramResult result = platform::RunProgram(arguments, kOutputLimit, stop);
    if (stop.stop_requested()) return std::nullopt;
    if (result.startError)
        LogError("CreateProcess failed (%d).", result.startError);
    else if (result.waitError)
        LogError("%s GetExitCodeProcess() failure: %d", task, result.waitError);
    else if (result.exitCode)
        LogError("%s failed, return value %d", task, result.exitCode);
    else
        return std::move(result.output);
    return std::nullopt;
}

std::string GetInputPath(const std::string &path) {
    const std::string found = platform::FindPathNoCase(path);
    std::error_code ignored;
    return fs::absolute(found.empty() ? path : found, ignored);
}

std::string GetOutputPath(const std::string &path) {
    std::error_code ignored;
    return fs::absolute(platform::FindPathToWrite(path), ignored);
}

} // namespace kivo::media
