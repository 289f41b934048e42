#pragma once

#include <string>

// Loads FFmpeg and videos early, so that neither FFmpeg nor a slow disk delays the frame in which a video begins.
// FFmpeg takes 17 MB and the time of several frames, and its first video takes as long again. So it is only loaded in
// games that play videos: by the loader thread, when the first player is created. In the next run it is loaded together
// with the plug-in. When the loader thread has nothing else to do, it also opens the first videos of the last run once.
// Main thread only.
namespace kivo::media::recent_videos {

// Starts this if the last run has played videos. Their paths are in recent_films.txt in the player's documents, one on
// each line.
void Prepare();
void OnPlayerCreated();
void OnOpened(const std::string &path);
// Call at the end of the run.
void Save();

} // namespace kivo::media::recent_videos
