#include "engine/kvmedia/Transcoder.h"

#include "engine/kvmedia/FFmpegTools.h"
#include "engine/video/VideoLog.h"
#include "platform/Worker.h"

#include <filesystem>
#include <list>
#include <sstream>

namespace kivo::media {

namespace fs = std::filesystem;

namespace {

struct Worker {
    std::atomic<bool> isDone = false;
    platform::Worker thread;
};

std::list<Worker> s_workers;
int32_t s_lastTaskId = 0;

template <class... Parts>
std::string Join(const Parts &...parts) {
    std::ostringstream text;
    (text << ... << parts);
    return text.str();
}

// Creates the folder of a file. `what` is the name of the file in the error.
bool MakeFolderOf(const fs::path &file, const char *what) {
    std::error_code error;
    if (!fs::exists(file.parent_path(), error)) fs::create_directories(file.parent_path(), error);
    if (error) LogError("Create output %s directory %s failed.", what, file.parent_path().c_str());
    return !error;
}

void RunTranscode(TranscodeVideoParam &task, const std::string &tool, std::stop_token stop) {
    LogPrint(0, "Trancode Proc Start");
    const std::optional<VideoInfo> input = RunVideoProbe(task.input_path, stop);
    if (!input || !FitTaskToInput(task, *input)) return;
    // Keep an old video until the new one is complete. Until then, the new one has a name that no other video has.
    const fs::path video = task.output_path;
    TranscodeVideoParam making = task;
    making.output_path = video.parent_path() / Join(".transcode", task.task_id, '-', video.filename().string());
    // Check the result, because ffmpeg up to version 5 returns 0 even if the disk is full at its last write.
    task.is_successful = RunTool("ffmpeg", tool, MakeTranscodeArguments(making, *input), stop) &&
                         RunVideoProbe(making.output_path, stop) &&
                         std::rename(making.output_path.c_str(), task.output_path.c_str()) == 0;
    std::remove(making.output_path.c_str());
}

bool MakeThumbnail(const TranscodeVideoParam &task, const std::string &tool, std::stop_token stop) {
    return task.is_successful && !task.thumbnail_path.empty() &&
           RunTool("thumbnail", tool,
                   {"-hide_banner", "-y", "-i", task.output_path, "-ss", "0", "-vframes", "1", task.thumbnail_path},
                   stop);
}

} // namespace

bool FitTaskToInput(TranscodeVideoParam &task, const VideoInfo &input) {
    if (!input.IsComplete()) {
        LogError("Can't determine size and duration of input video.");
        return false;
    }
    LogPrint(0, "Input video size %dx%d, duration %fs", input.width, input.height, float(input.duration) / 1000);
    if (task.start_time < 0 || task.start_time >= input.duration) {
        LogError("Transcode start time overflow!");
        return false;
    }
    const int32_t rest = input.duration - task.start_time;
    if (task.duration_limit <= 0 || task.duration_limit > rest) task.duration_limit = rest;
    const auto makeEven = [](int32_t side) { return std::max(side / 2 * 2, 2); }; // H.264 needs even sizes
    if (task.output_width == 0) task.output_width = makeEven(input.width);
    if (task.output_height == 0) task.output_height = makeEven(input.height);
    return true;
}

std::vector<std::string> MakeTranscodeArguments(const TranscodeVideoParam &task, const VideoInfo &input) {
    const int64_t width = task.output_width, height = task.output_height;
    const int64_t excessWidth = height * input.width - width * input.height; // of the input's shape
    std::string filter;
    if (!input.hasSquarePixels) filter = Join("scale=", input.width, ':', input.height, ',');
    if (task.keep_aspect && excessWidth > 0) filter += Join("crop=(in_h*", width, '/', height, "):in_h,");
    if (task.keep_aspect && excessWidth < 0) filter += Join("crop=in_w:(in_w*", height, '/', width, "),");
    filter += Join("scale=", width, ':', height, ",setsar=1"); // otherwise players undo a change of the proportions

    std::vector<std::string> arguments{"-hide_banner", "-y", "-i", task.input_path, "-vcodec", "h264"};
    if (task.bit_rate > 0) arguments.insert(arguments.end(), {"-b:v", Join(task.bit_rate, 'k')});
    arguments.insert(arguments.end(), {"-vf", filter, "-ss", Join(float(task.start_time) / 1000), "-t",
                                       Join(float(task.duration_limit) / 1000), task.output_path});
    return arguments;
}

int32_t StartTranscode(TranscodeVideoParam task) {
    const std::string tool = FindTool("ffmpeg");
    if (tool.empty()) {
        LogError("Can't find ffmpeg.exe or ffmpeg.exe");
        return 0;
    }
    if (task.input_path.empty() || task.output_path.empty()) {
        LogError("Input path or output path can't be empty");
        return 0;
    }
    task.input_path = GetInputPath(task.input_path);
    task.output_path = GetOutputPath(task.output_path);
    if (!MakeFolderOf(task.output_path, "video")) return 0;
    if (!task.thumbnail_path.empty()) {
        task.thumbnail_path = GetOutputPath(task.thumbnail_path);
        if (!MakeFolderOf(task.thumbnail_path, "thumb")) task.thumbnail_path.clear();
    }
    if (std::error_code ignored; !fs::exists(task.input_path, ignored)) {
        LogError("InputFile %s not exist!", task.input_path.c_str());
        return 0;
    }
    task.is_successful = false;
    task.task_id = ++s_lastTaskId;

    s_workers.remove_if([](const Worker &worker) { return worker.isDone.load(); });
    Worker &worker = s_workers.emplace_back();
    worker.thread.Start([task, tool, &worker](std::stop_token stop) mutable {
        RunTranscode(task, tool, stop);
        if (!MakeThumbnail(task, tool, stop)) task.thumbnail_path.clear();
        PostMediaEvent(MEDIA_EVENT_TRANSCODE_VIDEO_FINISHED, std::move(task));
        worker.isDone = true;
    });
    return task.task_id;
}

void AbortTranscodes() { s_workers.clear(); }

} // namespace kivo::media
