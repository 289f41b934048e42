#pragma once

#include "engine/kvmedia/MediaEvents.h"
#include "engine/kvmedia/VideoProbe.h"

// Converts a part of a video to H.264 with the program ffmpeg. Each task has its own thread. Main thread only.
namespace kivo::media {

// Returns the task's id, from 1 on. A media event reports the end of the task. If it cannot start, logs an error and
// returns 0.
int32_t StartTranscode(TranscodeVideoParam param);
// Ends the programs that still run, and waits for their threads.
void AbortTranscodes();

// Sets the length and size if the task leaves them open. If the task is impossible, logs an error and returns false.
bool FitTaskToInput(TranscodeVideoParam &task, const VideoInfo &input);
// Call FitTaskToInput before this.
std::vector<std::string> MakeTranscodeArguments(const TranscodeVideoParam &task, const VideoInfo &input);

} // namespace kivo::media
