#pragma once

// FFmpeg takes 17 MB and some frames' time, so only a game that plays films has it. The loader thread loads it with the
// first player, and in the run after one that has had players, with the plug-in: a film that is opened as soon as its
// player is made then finds it there. Main thread.
namespace kivo::media {

void LoadDecoderAsBefore();
void LoadDecoderSoon();
// At the end, for the next run.
void RememberDecoder();

} // namespace kivo::media
