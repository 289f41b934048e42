#pragma once

#include <string>

// FFmpeg takes 17 MB and some frames' time, and its first film as long again, so only a game that plays films has it.
// The loader thread loads it with the first player. In the next run it comes with the plug-in, and opens the first
// films of the last run once, as soon as it has nothing else to load: then neither FFmpeg nor a slow disk holds up the
// frame in which one begins. Main thread.
namespace kivo::media::films {

// As the last run has left them, in recent_films.txt among the player's documents: a path in each line.
void Prepare();
void OnPlayerMade();
void OnOpened(const std::string &path);
// At the end.
void Save();

} // namespace kivo::media::films
