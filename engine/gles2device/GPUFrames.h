#pragma once

#include <cstdint>

// How far the GPU has come with the frames that it was given.

namespace kivo::device {

// Behind the last command of the frame, on the thread that draws.
void EndGPUFrame(uint32_t frame);
// Whether the GPU was through with the frame when the last one ended. Any thread; costs one load.
bool IsGPUFrameDone(uint32_t frame);
// With the context that had them.
void ForgetGPUFrames();

} // namespace kivo::device
