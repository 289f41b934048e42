#pragma once

#include "engine/kvmedia/MediaEvents.h"
#include "engine/kvmedia/VideoProbe.h"

// Makes H.264 of a part of a video by running ffmpeg, on a thread for each task. Main thread only.
namespace kivo::media {

// The task's id, from 1 on; its end is a media event. 0, with an error in the log, when it cannot start.
int32_t StartTranscode(TranscodeVideoParam param);
// Ends the programs that still run, and waits for their threads.
void AbortTranscodes();

// Gives the task the length and size that it left open. False, with an error in the log, when it asks the impossible.
bool FitTaskToInput(TranscodeVideoParam &task, const VideoInfo &input);
// For a task that fits.
std::vector<std::string> MakeTranscodeArguments(const TranscodeVideoParam &task, const VideoInfo &input);

} // namespace kivo::media
