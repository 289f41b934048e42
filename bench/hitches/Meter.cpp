// The client loads this library for its event marks, and so tells where each frame begins. A thread of the meter looks
// what the main thread is at whenever that has used another bit of processor time: the clock is the main thread's own,
// so what other programs do meanwhile does not count. The script names the scenes (hitches_begin) and has all of it
// written in the end (hitches_save): see `play`.

#include <atomic>
#include <csignal>
#include <cstdint>
#include <cstring>
#include <ctime>
#include <dlfcn.h>
#include <execinfo.h>
#include <fstream>
#include <pthread.h>
#include <string>
#include <thread>
#include <vector>

#define EXPORTED [[gnu::visibility("default")]]

namespace {

constexpr double kPeriod = 0.4; // ms of the main thread between two looks
constexpr auto kPause = std::chrono::microseconds(200);
constexpr int kDepth = 96;
constexpr size_t kMostSamples = 200'000; // pages that are not reached take no memory

struct Sample {
    double time;
    int depth;
    void *stack[kDepth];
};
struct Frame {
    std::string scene;
    double begin; // ms of the main thread
};

Sample g_samples[kMostSamples];
std::atomic<size_t> g_sampleCount = 0;
std::atomic<double> g_lastLook = 0;
double g_looking = 0; // what the looks themselves have taken
std::vector<Frame> g_frames = {{"start", 0}};

double Read(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

double GetTime() { return Read(CLOCK_THREAD_CPUTIME_ID) - g_looking; }

void Look(int) {
    const double began = Read(CLOCK_THREAD_CPUTIME_ID);
    if (const size_t index = g_sampleCount; index < kMostSamples) {
        Sample &sample = g_samples[index];
        sample.time = began - g_looking;
        sample.depth = backtrace(sample.stack, kDepth);
        g_sampleCount = index + 1;
    }
    const double ended = Read(CLOCK_THREAD_CPUTIME_ID);
    g_looking += ended - began;
    g_lastLook = ended;
}

[[gnu::constructor]] void Start() {
    void *first;
    backtrace(&first, 1); // loads what a signal handler must not
    struct sigaction action = {};
    action.sa_handler = Look;
    action.sa_flags = SA_RESTART;
    sigaction(SIGPROF, &action, nullptr);
    std::thread([main = pthread_self()] {
        clockid_t clock;
        pthread_getcpuclockid(main, &clock);
        for (;; std::this_thread::sleep_for(kPause))
            if (Read(clock) - g_lastLook >= kPeriod) pthread_kill(main, SIGPROF);
    }).detach();
}

} // namespace

struct EXPORTED Scenario {
    static void Mark(int64_t step, const char16_t *text);
};

void Scenario::Mark(int64_t step, const char16_t *) {
    constexpr int64_t kTickBegin = 0;
    if (step == kTickBegin) g_frames.push_back({g_frames.back().scene, GetTime()});
}

extern "C" EXPORTED void hitches_begin(const char *scene) { g_frames.back().scene = scene; }

// A line "frame MS SCENE" for each frame, and under it one for each sample: the milliseconds since the one before, then
// its stack as FILE+OFFSET, the innermost first.
extern "C" EXPORTED void hitches_save(const char *path) {
    const size_t sampleCount = g_sampleCount;
    g_frames.push_back({"", GetTime()});
    std::ofstream out(path);
    size_t next = 0;
    for (size_t i = 0; i + 1 < g_frames.size(); ++i) {
        const double end = g_frames[i + 1].begin;
        out << "frame " << end - g_frames[i].begin << ' ' << g_frames[i].scene << '\n';
        for (double last = g_frames[i].begin; next < sampleCount && g_samples[next].time < end; ++next) {
            const Sample &sample = g_samples[next];
            out << sample.time - last;
            last = sample.time;
            for (int level = 2; level < sample.depth; ++level) { // without the look and the signal's frame
                Dl_info found;
                const auto address = uintptr_t(sample.stack[level]);
                if (dladdr(sample.stack[level], &found) && found.dli_fname)
                    out << ' ' << found.dli_fname << '+' << std::hex << address - uintptr_t(found.dli_fbase)
                        << std::dec;
                else
                    out << " ?";
            }
            out << '\n';
        }
    }
}
