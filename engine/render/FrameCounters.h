#pragma once

#include <array>
#include <cstdint>

namespace kivo::render {

// Counts what the current frame has drawn. The renderer resets it at the beginning of a frame. Main thread only.
struct FrameCounters {
    int32_t drawCalls = 0; // that reached the device
    int32_t primitives = 0;
    std::array<int32_t, 4> drawsByKind{}; // runs of a technique's passes, by IRenderContext::SetDrawCountKind
};

inline FrameCounters g_frameCounters;
// Counts the frames that the renderer has begun.
inline uint32_t g_frameNumber = 0;
// Counts how often the queued steps were run: once per frame, and again before each further view of a scene.
inline uint32_t g_runNumber = 0;

} // namespace kivo::render
