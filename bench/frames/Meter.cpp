// A library that is preloaded into the client and into the floor program, so that both use the same clock, camera and
// screen. A buffer swap waits for the next refresh of the screen, as with vertical synchronization. After FRAMES_COUNT
// swaps, this writes meter.txt and ends the process. The file contains the peak of the process's memory in KB, and a
// line for each swap with the CPU time of the process and the monotonic clock, in seconds. With FRAMES_PICTURES, the
// last two frames are saved as 0.rgb and 1.rgb, bottom row first.

#include "bench/frames/Window.h"

#define GL_GLEXT_PROTOTYPES
#include <GL/gl.h>
#include <chrono>
#include <cstdlib>
#include <ctime>
#include <dlfcn.h>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

namespace {

using namespace kivo::bench;

constexpr int kRefreshRate = 144;

struct Swap {
    double cpu, wall;
};

double Read(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

void SavePicture(const std::string &name) {
    std::string pixels(3 * kWidth * kHeight, 0);
    GLint bound = 0;
    glGetIntegerv(GL_READ_FRAMEBUFFER_BINDING, &bound);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, 0);
    glReadPixels(0, 0, kWidth, kHeight, GL_RGB, GL_UNSIGNED_BYTE, pixels.data());
    glBindFramebuffer(GL_READ_FRAMEBUFFER, GLuint(bound));
    std::ofstream(name, std::ios::binary) << pixels;
}

long GetPeakKilobytes() {
    std::ifstream status("/proc/self/status");
    long peak = 0;
    for (std::string word; status >> word;)
        if (word == "VmHWM:") status >> peak;
    return peak;
}

void WaitForRefresh() {
    using Clock = std::chrono::steady_clock;
    static Clock::time_point next = Clock::now();
    next = std::max(next + std::chrono::microseconds(1'000'000 / kRefreshRate), Clock::now());
    std::this_thread::sleep_until(next);
}

[[noreturn]] void Finish(const std::vector<Swap> &swaps) {
    std::ofstream out("meter.txt");
    out << GetPeakKilobytes() << '\n';
    out.precision(15);
    for (const auto &[cpu, wall] : swaps) out << cpu << ' ' << wall << '\n';
    std::_Exit(out.flush() ? 0 : 1);
}

} // namespace

extern "C" [[gnu::visibility("default")]] unsigned eglSwapBuffers(void *display, void *surface) {
    static const auto swap = reinterpret_cast<decltype(&eglSwapBuffers)>(dlsym(RTLD_NEXT, "eglSwapBuffers"));
    static const char *const wanted = std::getenv("FRAMES_COUNT");
    static const size_t count = wanted ? std::stoul(wanted) : SIZE_MAX;
    static const bool takesPictures = std::getenv("FRAMES_PICTURES");
    static std::vector<Swap> swaps;

    if (const size_t left = count - swaps.size(); takesPictures && left <= 2)
        SavePicture(std::to_string(2 - left) + ".rgb");
    const unsigned result = swap(display, surface);
    WaitForRefresh();
    swaps.push_back({Read(CLOCK_PROCESS_CPUTIME_ID), Read(CLOCK_MONOTONIC)});
    if (swaps.size() == count) Finish(swaps);
    return result;
}
