// Changes of lists, before and after 100 other lists are guarded; and a clock that is recorded, compared with the plain
// one.

#include "engine/python/sandbox/Sandbox.h"
#include "engine/game/record/EventRecorder.h"
#include "engine/python/Python.h"
#include "engine/python/replay/InputRecord.h"
#include "tests/support/TempFolder.h"

#include <benchmark/benchmark.h>

using namespace kivo;

// main writes this script as init.py and starts Python in its folder, and Run then calls one of
// the functions per iteration. Each function repeats its operation 1,000 times, so a result in
// microseconds reads as nanoseconds per operation.
static constexpr char kScript[] = R"(
import time
for i in range(100): globals()['guarded%d' % i] = []
thousand = range(1000)
def append():
    items = []
    for i in thousand: items.append(i)
def assign(items=range(1000), last=-1):
    for i in thousand: items[last] = i
def clock():
    for i in thousand: time.time()
)";

static game::EventRecorder s_recorder;

// The benchmarks must run in this order, because guards and hooks cannot be removed.
static void Run(benchmark::State &state, const char *function, void (*before)() = nullptr, bool timesWriting = false) {
    // The library may call Run several times for one benchmark, with growing iteration counts, so
    // `before` has to bear being repeated: Guard clears the old guards first, and Record returns
    // early.
    if (before) before();
    for (auto _ : state) {
        python::Python::Instance().CallModuleFunction("init", function, nullptr, nullptr, "()");
        // Ending the recorder's frame is kept out of the time, unless the benchmark asks for it.
        if (!timesWriting) state.PauseTiming();
        s_recorder.EndFrame();
        if (!timesWriting) state.ResumeTiming();
    }
}

static void Guard() {
    python::Sandbox::Instance().Clear();
    for (int i = 0; i < 100; ++i)
        python::Sandbox::Instance().ProtectList("init", ("guarded" + std::to_string(i)).c_str());
}

static void Record() {
    // The exchange returns null the first time and &s_recorder after that, so the recorder is
    // opened and hooked in once.
    if (std::exchange(common::g_interfaces.eventRecorder, &s_recorder)) return;
    s_recorder.Open("/dev/null");
    python::StartInputRecord(s_recorder);
}

BENCHMARK_CAPTURE(Run, Append, "append");
BENCHMARK_CAPTURE(Run, Assign, "assign");
BENCHMARK_CAPTURE(Run, Clock, "clock");
BENCHMARK_CAPTURE(Run, AppendBesideGuards, "append", Guard);
BENCHMARK_CAPTURE(Run, AssignBesideGuards, "assign", Guard);
BENCHMARK_CAPTURE(Run, RecordedClock, "clock", Record);
BENCHMARK_CAPTURE(Run, RecordedAndWrittenClock, "clock", Record, true);

int main(int count, char **arguments) {
    tests::TempFolder folder;
    folder.Write("init.py", kScript);
    python::Python::Instance().Start(game::RecordMode::None, folder.Path().c_str());
    benchmark::Initialize(&count, arguments);
    benchmark::RunSpecifiedBenchmarks();
}
