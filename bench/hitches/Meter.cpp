// The client loads this library for its event marks, and so tells where each frame begins. A thread of the meter looks
// what the main thread is at whenever that has spent another bit of time. Its clock goes on while it computes, and
// while it waits in the middle of a frame: for the disk, a lock or another thread. It stands still while the frame's
// end leaves it to sleep, and while other programs have the processor. The script names the scenes (hitches_begin) and
// has all of it written in the end (hitches_save): see `play`.

#include <atomic>
#include <csignal>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <dlfcn.h>
#include <execinfo.h>
#include <fcntl.h>
#include <fstream>
#include <pthread.h>
#include <string>
#include <thread>
#include <unistd.h>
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
std::vector<Frame> g_frames = {{"start", 0}};

double Read(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

// ms for which the main thread was ready to run, and others had the processors.
double ReadDelay() {
    static const int file = open("/proc/self/schedstat", O_RDONLY | O_CLOEXEC); // "running queued turns", in ns
    char text[64] = {};
    unsigned long long running = 0, queued = 0;
    if (pread(file, text, sizeof text - 1, 0) > 0) std::sscanf(text, "%llu %llu", &running, &queued);
    return double(queued) / 1e6;
}

// The main thread's clock, for any thread. It has run at the one or the other speed since its last change.
std::atomic<int> g_openSteps = 1; // of the frame, or of the start
std::atomic<double> g_timeAtChange = 0, g_rawAtChange = 0;
std::atomic<bool> g_isChanging = false; // no look may come in between
clockid_t g_mainClock;

double ReadRaw() { return g_openSteps > 0 ? Read(CLOCK_MONOTONIC) - ReadDelay() : Read(g_mainClock); }
double GetTime() { return g_timeAtChange + ReadRaw() - g_rawAtChange; }

void ChangeSteps(int difference) {
    g_isChanging = true;
    g_timeAtChange = GetTime();
    g_openSteps += difference;
    g_rawAtChange = ReadRaw();
    g_isChanging = false;
}

void Look(int) {
    if (g_isChanging) return;
    const double began = GetTime();
    if (const size_t index = g_sampleCount; index < kMostSamples) {
        Sample &sample = g_samples[index];
        sample.time = began;
        sample.depth = backtrace(sample.stack, kDepth);
        g_sampleCount = index + 1;
    }
    g_rawAtChange = g_rawAtChange + GetTime() - began; // the look itself does not count
    g_lastLook = began;
}

[[gnu::constructor]] void Start() {
    void *first;
    backtrace(&first, 1); // loads what a signal handler must not
    struct sigaction action = {};
    action.sa_handler = Look;
    action.sa_flags = SA_RESTART;
    sigaction(SIGPROF, &action, nullptr);
    pthread_getcpuclockid(pthread_self(), &g_mainClock);
    g_rawAtChange = ReadRaw();
    std::thread([main = pthread_self()] {
        for (;; std::this_thread::sleep_for(kPause))
            if (GetTime() - g_lastLook >= kPeriod) pthread_kill(main, SIGPROF);
    }).detach();
}

} // namespace

struct EXPORTED Scenario {
    static void Mark(int64_t step, const char16_t *text);
};

void Scenario::Mark(int64_t step, const char16_t *) {
    constexpr int64_t kTickBegin = 0, kStepKinds = 6; // a begin is even, and its end the next number
    if (step >= kStepKinds) return;
    if (g_frames.size() == 1 && step == kTickBegin) ChangeSteps(-1); // the start is over
    ChangeSteps(step % 2 ? -1 : 1);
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
