#pragma once

#include <cstdint>

// Tracks which frames the GPU has finished.

namespace kivo::device {

// Call after the last command of the frame, on the render thread.
void EndGPUFrame(uint32_t frame);
// Returns whether the GPU had finished the frame by the last call of EndGPUFrame. Can be called on any thread; costs
// one load.
bool IsGPUFrameDone(uint32_t frame);
// Call when the context is destroyed.
void ResetGPUFrames();

} // namespace kivo::device
