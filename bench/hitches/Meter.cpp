// The client loads this library for its event marks, which tell the library when each frame begins. A thread of the
// library samples the call stack of the main thread at regular intervals of the main thread's own time. That clock runs
// while the main thread computes, and while it waits in the middle of a frame: for the disk, a lock or another thread.
// It stops while the main thread sleeps at the end of a frame, and while other programs use the processors. The script
// names the scenes (hitches_begin) and saves all results at the end (hitches_save), see `play`.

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

constexpr double kPeriod = 0.4; // ms of the main thread between two samples
constexpr auto kPause = std::chrono::microseconds(200);
constexpr int kDepth = 96;
constexpr size_t kMaxSamples = 200'000; // pages that are never written use no memory

struct Sample {
    double time;
    int depth;
    void *stack[kDepth];
};
struct Frame {
    std::string scene;
    double begin; // ms on the main thread's clock
};

Sample g_samples[kMaxSamples];
std::atomic<size_t> g_sampleCount = 0;
std::atomic<double> g_lastLook = 0;
std::vector<Frame> g_frames = {{"start", 0}};

double Read(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

// Returns for how many ms the main thread was ready to run, but waited for a processor.
double ReadDelay() {
    static const int file = open("/proc/self/schedstat", O_RDONLY | O_CLOEXEC); // "running queued turns", in ns
    char text[64] = {};
    unsigned long long running = 0, queued = 0;
    if (pread(file, text, sizeof text - 1, 0) > 0) std::sscanf(text, "%llu %llu", &running, &queued);
    return double(queued) / 1e6;
}

// The main thread's clock, which any thread can read. While a step is open, it counts elapsed time, but not the time
// that the thread waited for a processor. Otherwise it counts only CPU time.
std::atomic<int> g_openSteps = 1; // steps that have begun but not ended. The start counts as one
std::atomic<double> g_timeAtChange = 0, g_rawAtChange = 0;
std::atomic<bool> g_isChanging = false; // no sample may be taken meanwhile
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

void DrawState(int) {
    if (g_isChanging) return;
    const double began = GetTime();
    if (const size_t index = g_sampleCount; index < kMaxSamples) {
        Sample &sample = g_samples[index];
        sample.time = began;
        sample.depth = backtrace(sample.stack, kDepth);
        g_sampleCount = index + 1;
    }
    g_rawAtChange = g_rawAtChange + GetTime() - began; // leave out the time that the sample took
    g_lastLook = began;
}

[[gnu::constructor]] void Start() {
    void *first;
    backtrace(&first, 1); // loads a library, which a signal handler must not do
    struct sigaction action = {};
    action.sa_handler = DrawState;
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
    constexpr int64_t kTickBegin = 0, kStepKinds = 6; // an even number begins a step, and the next number ends it
    if (step >= kStepKinds) return;
    if (g_frames.size() == 1 && step == kTickBegin) ChangeSteps(-1); // the start is over
    ChangeSteps(step % 2 ? -1 : 1);
    if (step == kTickBegin) g_frames.push_back({g_frames.back().scene, GetTime()});
}

extern "C" EXPORTED void hitches_begin(const char *scene) { g_frames.back().scene = scene; }

// Writes a line "frame MS SCENE" for each frame. Below it is a line for each sample: the milliseconds since the last
// one, and the stack as FILE+OFFSET, innermost function first.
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
            for (int level = 2; level < sample.depth; ++level) { // leave out DrawState() and the signal's frame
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
