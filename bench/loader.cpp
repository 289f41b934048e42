// What the loader thread costs. Compares a synchronous request with the same load on the calling thread, and many
// queued tasks with the same tasks in a std::priority_queue that no other thread uses.
#include "engine/common/WholeFile.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/game/loader/AsyncLoader.h"
#include "engine/game/record/EventRecorderNull.h"
#include "engine/loading/SharedObject.h"
#include "engine/utils/xml/XmlDoc.h"

#include <benchmark/benchmark.h>

#include <filesystem>
#include <fstream>
#include <queue>

using namespace kivo;
using common::AsyncPriority;

namespace {

// Times the engine's loader in two ways. LoadFile writes one 16 KiB file and requests it over and
// over; Files answers with a new File, whose Load reads s_path. RunQueue submits 100,000 nearly
// empty tasks before the loader starts, then times how long they take to be worked off. A Loader
// publishes its AsyncLoader in g_interfaces and clears the pointer at its end, so two of them must
// not exist at once.
const std::string s_path = std::filesystem::temp_directory_path() / "kivo-bench.gim";

struct File final : SharedObject {
    File() : SharedObject(ResType::Mesh) {}
    int32_t Load() override {
        std::ifstream file(s_path, std::ios::binary);
        // The read fails if fewer than 16,384 bytes arrive, so a missing or shortened file gives
        // -1.
        file.read(bytes, sizeof bytes);
        return file ? 0 : -1;
    }
    char bytes[16384];
};

// Creates a new file for every request, so that each one is loaded again.
struct Files final : game::IResFactory {
    // Ignores the name, so the "a.gim" that LoadFile asks for need not exist.
    SharedObject *Create(const char *, bool) override {
        auto *file = new File;
        file->AddRef();
        return file;
    }
};

struct Loader {
    Loader() {
        common::g_interfaces.asyncLoader = &loader;
        loader.RegisterFactory(ResType::Mesh, &files);
    }
    ~Loader() {
        loader.Shutdown();
        common::g_interfaces.asyncLoader = nullptr;
    }
    void Start() {
        game::EventRecorderNull recorder;
        loader.Init(recorder, utils::XmlDoc());
    }
    Files files;
    std::atomic<int> frame = 0;
    // Declared last because it is constructed from frame, and so that it is destroyed before the
    // factory registered with it.
    game::AsyncLoader loader{frame};
};

void LoadFile(benchmark::State &state, bool immediate) {
    // The temporary stream closes at the end of this statement, so the file is complete before the
    // first request.
    std::ofstream(s_path) << std::string(sizeof File::bytes, 'x');
    Loader loader;
    loader.Start();
    for (auto _ : state)
        loader.loader.LoadByType("a.gim", ResType::Mesh, AsyncPriority::None, nullptr, immediate)->Release();
    std::filesystem::remove(s_path);
}
BENCHMARK_CAPTURE(LoadFile, OnLoaderThread, false)->UseRealTime();
BENCHMARK_CAPTURE(LoadFile, OnCallingThread, true)->UseRealTime();

constexpr int kTasks = 100'000;

struct Task final : common::AsyncData {
    int32_t GetProgress() override { return 0; }
    void StartLoad() override {}
    void Execute() override { ++ran; }
    bool IsFor(const void *) const override { return false; }
    common::SharedString GetName() const override { return {}; }
    static inline int ran;
};

std::vector<Task> MakeTasks() {
    std::vector<Task> tasks(kTasks);
    // The priorities run 0, 3, 2, 1 and repeat, so neighbours always differ.
    for (int i = 0; i < kTasks; ++i) tasks[size_t(i)].priority = AsyncPriority(i * 7 % 4);
    return tasks;
}

void RunQueue(benchmark::State &state) {
    std::vector<Task> tasks = MakeTasks();
    Task last;
    last.priority = AsyncPriority::None;
    for (auto _ : state) {
        state.PauseTiming();
        Loader loader;
        for (Task &task : tasks) loader.loader.Submit(&task);
        // The wait for this task ends the measurement, which counts on the queue handing it out
        // after the others.
        loader.loader.Submit(&last);
        state.ResumeTiming();
        // The timed part is the start, the emptying of the queue and, at the end of the loop's
        // body, the Shutdown in the destructor.
        loader.Start();
        loader.loader.WaitTask(&last);
    }
    state.SetItemsProcessed(state.iterations() * kTasks);
}
BENCHMARK(RunQueue)->UseRealTime()->Unit(benchmark::kMillisecond);

void RunQueuePeer(benchmark::State &state) {
    std::vector<Task> tasks = MakeTasks();
    // The top of the queue is its greatest element: the highest priority and, among equals, the
    // lowest sequence. Tasks 0 and 4 both have priority 0, and task 0 runs first.
    auto less = [](const Task *a, const Task *b) {
        return a->priority != b->priority ? a->priority < b->priority : a->sequence > b->sequence;
    };
    for (auto _ : state) {
        state.PauseTiming();
        std::priority_queue<Task *, std::vector<Task *>, decltype(less)> queue(less);
        for (Task &task : tasks) {
            task.sequence = int(&task - tasks.data());
            queue.push(&task);
        }
        state.ResumeTiming();
        while (!queue.empty()) {
            queue.top()->Execute();
            queue.pop();
        }
    }
    state.SetItemsProcessed(state.iterations() * kTasks);
}
BENCHMARK(RunQueuePeer)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
