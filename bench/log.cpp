// The cost of a line in the log and of the managers' lock, compared with spdlog and std::mutex.

#include "engine/log/Log.h"
#include "engine/common/CommonSettings.h"
#include "engine/common/CriticalSection.h"
#include "engine/common/log/LogPrint.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/framework/Clock.h"
#include "engine/framework/Thread.h"
#include "engine/log/LogFile.h"
#include "engine/log/LogWindow.h"

#include <benchmark/benchmark.h>
#include <spdlog/sinks/basic_file_sink.h>

#include <filesystem>
#include <mutex>

using namespace kivo;

namespace {

// Sets the engine's log against spdlog, for lines that are dropped and lines that are written, and
// its CriticalSection against std::recursive_mutex. A FileLog puts its own Log into g_interfaces
// for as long as it lives, and the benchmarks call LogPrint only while one exists. Both logs write
// into this folder. The bursts of 10,000 lines have no spdlog peer; they show what a window adds
// to the file.
const std::string folder = std::filesystem::temp_directory_path() / "kivo_bench_log";

struct FileLog {
    common::Log log;
    common::LogFile file;
    // Runs after log has been constructed, because members are initialized in the order of their
    // declaration. The old pointer is kept for the destructor.
    common::ILog *previous = std::exchange(common::g_interfaces.log, &log);

    FileLog() {
        file.SetOption("FileName", folder + "/kivo.txt");
        log.AddOutput(&file);
        log.SetChannelTag(0, "BENCH");
        log.RegisterThread(common::LogThread::Main, sys::CurrentThreadId());
    }
    ~FileLog() {
        // Must come first: file is destroyed before log, which would otherwise still hold a
        // pointer to it.
        log.RemoveOutput(&file);
        common::g_interfaces.log = previous;
    }
};

spdlog::logger MakeSpdlog() {
    // The final true empties the file, so each benchmark starts with a new one.
    spdlog::logger logger("BENCH", std::make_shared<spdlog::sinks::basic_file_sink_mt>(folder + "/spdlog.txt", true));
    // Only the parts behind a % are filled in; the M is printed as it stands.
    logger.set_pattern("[%H:%M:%S.%e] M [%n] %v");
    return logger;
}

void BelowLevel_Kivo(benchmark::State &state) {
    FileLog log;
    int number = 0;
    for (auto _ : state) common::LogPrint(-1, "frame %d took %f ms in %s", ++number, 16.6, "render");
}
BENCHMARK(BelowLevel_Kivo);

void BelowLevel_Spdlog(benchmark::State &state) {
    spdlog::logger logger = MakeSpdlog();
    int number = 0;
    // A logger starts at level info, so this line is turned down before it is formatted. The
    // arguments are still evaluated.
    for (auto _ : state) logger.debug("frame {} took {} ms in {}", ++number, 16.6, "render");
}
BENCHMARK(BelowLevel_Spdlog);

void Line_Kivo(benchmark::State &state) {
    FileLog log;
    int number = 0;
    for (auto _ : state) common::LogPrint(0, "loaded %s as number %d", "model/tree.mesh", ++number);
}
BENCHMARK(Line_Kivo);

// Writes every line to the disk before the call returns. Our log does that too, so that a crash loses nothing.
void Line_SpdlogFlushed(benchmark::State &state) {
    spdlog::logger logger = MakeSpdlog();
    // Trace is the lowest level, so the info lines below cause a flush too.
    logger.flush_on(spdlog::level::trace);
    int number = 0;
    for (auto _ : state) logger.info("loaded {} as number {}", "model/tree.mesh", ++number);
}
BENCHMARK(Line_SpdlogFlushed);

void Line_SpdlogBuffered(benchmark::State &state) {
    spdlog::logger logger = MakeSpdlog();
    int number = 0;
    // Without flush_on the lines gather in the file's buffer and go out in larger blocks.
    for (auto _ : state) logger.info("loaded {} as number {}", "model/tree.mesh", ++number);
}
BENCHMARK(Line_SpdlogBuffered);

void WriteBurst() {
    for (int number = 0; number < 10'000; ++number)
        common::LogPrint(0, "loaded %s as number %d", "model/tree.mesh", number);
}

void Burst_File(benchmark::State &state) {
    FileLog log;
    for (auto _ : state) WriteBurst();
}
BENCHMARK(Burst_File)->Unit(benchmark::kMillisecond);

// Measures until the window shows the lines. Messages are handled as often as in a game.
void Burst_FileAndWindow(benchmark::State &state) {
    // Set before the window is created, so that a lookup of the configuration folder from here on
    // finds the bench folder and not the user's own.
    setenv("XDG_CONFIG_HOME", folder.c_str(), 1);
    FileLog log;
    common::LogWindow window(log.log);
    log.log.AddOutput(&window);
    const auto dispatch = [] {
        while (const auto message = platform::TakeMessage()) platform::DispatchMessage(*message);
    };
    // Handles the messages left from creating the window, so that their repaints are not counted
    // below.
    dispatch();
    const int first = window.GetPaintCount();
    for (auto _ : state) {
        const int before = window.GetPaintCount();
        WriteBurst();
        // Messages are handled only after the whole burst, then every 4 ms until the count has
        // moved. A result can therefore be up to one sleep too long.
        for (dispatch(); window.GetPaintCount() == before; dispatch()) sys::Sleep(4);
    }
    // The counter is divided by the iterations: 30 repaints in 10 iterations are shown as 3.
    state.counters["repaints"] = benchmark::Counter(window.GetPaintCount() - first, benchmark::Counter::kAvgIterations);
}
BENCHMARK(Burst_FileAndWindow)->Unit(benchmark::kMillisecond);

// Enters the lock like the game's thread when it is monitored: with its call stack.
void Lock_Monitored(benchmark::State &state) {
    common::CommonSettings settings{.gameThreadId = sys::CurrentThreadId(),
                                    .onBlocked = [](common::CriticalSection &, double) {}};
    // Points to a local variable, so it has to be cleared before the function returns.
    common::g_interfaces.commonSettings = &settings;
    common::CriticalSection section;
    for (auto _ : state) common::ScopedLock lock(section);
    common::g_interfaces.commonSettings = nullptr;
}
BENCHMARK(Lock_Monitored);

void Lock_RecursiveMutex(benchmark::State &state) {
    std::recursive_mutex mutex;
    for (auto _ : state) std::lock_guard lock(mutex);
}
BENCHMARK(Lock_RecursiveMutex);

} // namespace
