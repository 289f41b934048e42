/*
 * Puts a fence after each frame and polls the oldest ones to learn how far the GPU has come. The
 * queue belongs to the render thread; other threads read just g_done.
 */
#include "engine/gles2device/GPUFrames.h"

#include "engine/gl/GL.h"

#include <atomic>
#include <deque>

namespace kivo::device {

using namespace gl;

namespace {

struct Frame {
    GLsync fence;
    uint32_t number;
};
std::deque<Frame> g_frames; // frames that the GPU may still be working on

// Wider than a frame number, so it equals none of them.
constexpr uint64_t kNone = ~uint64_t(0);
std::atomic<uint64_t> g_done = kNone; // last finished frame

} // namespace

void EndGPUFrame(uint32_t frame) {
    if (!glFenceSync) return;
    g_frames.push_back({glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0), frame});
    while (!g_frames.empty() && glClientWaitSync(g_frames.front().fence, 0, 0) != GL_TIMEOUT_EXPIRED) {
        glDeleteSync(g_frames.front().fence);
        g_done = g_frames.front().number;
        g_frames.pop_front();
    }
}

bool IsGPUFrameDone(uint32_t frame) {
    const uint64_t done = g_done;
    // The signed difference survives a wrap: with 2 done, frame 0xFFFFFFFF gives 3, so it is
    // finished.
    return done != kNone && int32_t(uint32_t(done) - frame) >= 0;
}

void ResetGPUFrames() {
    g_frames.clear();
    g_done = kNone;
}

} // namespace kivo::device
