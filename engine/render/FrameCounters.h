#pragma once

#include <array>
#include <cstdint>

namespace kivo::render {

// What the frame has drawn so far. The renderer zeroes it when a frame begins. Main thread.
struct FrameCounters {
    int32_t drawCalls = 0; // that reached the device
    int32_t primitives = 0;
    std::array<int32_t, 4> drawsByKind{}; // runs of a technique's passes, by IRenderContext::SetDrawCountKind
};

inline FrameCounters g_frameCounters;
// Counts the frames that the renderer has begun.
inline uint32_t g_frameNumber = 0;
// Counts the times that its steps have been run: once a frame, and before each further view of a scene.
inline uint32_t g_runNumber = 0;

} // namespace kivo::render
