/*
 * Runs a loader with its own thread against a fake resource factory and checks the order of tasks,
 * waiting, cancelling, shutdown and replay. The Cache hands out counted resources and records who
 * loads them, a Task is work without a resource, and a Gate keeps the loader thread busy while a
 * test fills the queue. Tasks find the loader through the global interfaces, which the fixture
 * sets up and clears. A request yields two references, to the task and to the resource. The tests
 * have to return both, and the Cache checks at the end that no resource is left.
 */
#include "engine/game/loader/AsyncLoader.h"

#include "engine/common/CommonSettings.h"
#include "engine/common/memory/Held.h"
#include "engine/game/loader/AsyncRequestRecordData.h"
#include "engine/game/record/EventRecorderNull.h"
#include "engine/loading/AsyncRecordTask.h"
#include "engine/loading/RecordData.h"
#include "engine/loading/SharedObject.h"
#include "engine/utils/xml/XmlDoc.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/Eventually.h"
#include "tests/support/FakeGame.h"
#include "tests/support/FakeRecorder.h"

#include <gmock/gmock.h>

#include <functional>
#include <future>
#include <random>
#include <set>
#include <thread>

namespace kivo::game {
namespace {

using common::AsyncData;
using common::AsyncPriority;
using common::g_interfaces;
using testing::ElementsAre;
using namespace std::chrono_literals;

// Stores resources by name until the last reference is released, like a resource manager.
struct Cache final : IResFactory {
    struct Resource final : SharedObject {
        Resource(Cache &cache, const char *name) : SharedObject(ResType::Mesh), cache_(cache) { SetName(name); }
        ~Resource() override { --cache_.alive; }
        // Returns 0 for success and a negative code for failure, which later shows up as the
        // progress of the task. The thread id tells whether the loader or the caller did the work.
        int32_t Load() override {
            loadedBy = sys::CurrentThreadId();
            ++cache_.loads;
            return cache_.load ? cache_.load(*this) : 0;
        }
        void Release() override {
            // The entry leaves the map before the object is destroyed, so Create cannot find a
            // pointer to freed memory.
            if (DecRef() == 0 && cache_.Forget(*this)) Destroy();
        }
        uint32_t loadedBy = 0;

    private:
        Cache &cache_;
    };

    // Runs after the loader is gone, because the fixture declares the cache before the loader.
    ~Cache() { EXPECT_EQ(alive, 0) << "every reference has been given back"; }

    SharedObject *Create(const char *name, bool loadNow) override {
        EXPECT_FALSE(loadNow);
        // Names that start with "missing" stand for files that do not exist.
        if (std::string_view(name).starts_with("missing")) return nullptr;
        std::lock_guard lock(mutex);
        Resource *&entry = resources[name];
        // Another thread may have dropped the last reference without having removed the entry yet.
        // Such a resource must not be revived, so taking a reference fails and a new resource
        // replaces the entry.
        if (entry && entry->AddRefIfUsed()) return entry;
        entry = new Resource(*this, name);
        ++alive;
        // The caller gets one reference here, as it does for a resource that already exists.
        entry->AddRef();
        return entry;
    }
    bool Forget(Resource &resource) {
        std::lock_guard lock(mutex);
        auto found = resources.find(resource.GetName().c_str());
        // Compares the pointer and not just the name, because Create may already have put a new
        // resource under the same name. Erasing that one would leave it alive but impossible to
        // find.
        if (found != resources.end() && found->second == &resource) resources.erase(found);
        return true;
    }

    std::function<int32_t(Resource &)> load; // set before the first one loads
    std::atomic<int> loads = 0;
    std::atomic<int> alive = 0;

private:
    // Guards the map, which the loader thread and the test threads use at the same time. The
    // counters are atomic and need no lock.
    std::mutex mutex;
    std::map<std::string, Resource *> resources;
};

// A task with an optional function to run. Its progress is 1 until it has run and 0 afterwards.
// Several tests keep tasks on the stack, so the loader must have let go of them before the scope
// ends.
struct Task final : AsyncData {
    explicit Task(const char *name, std::function<void(Task &)> run = {}) : name_(name), run_(std::move(run)) {
        priority = AsyncPriority::Mid;
    }
    ~Task() override { ++destroyed; }
    int32_t GetProgress() override { return progress; }
    void StartLoad() override { g_interfaces.asyncLoader->Submit(this); }
    void Execute() override {
        if (run_) run_(*this);
        // Comes after the function, so a progress of 0 means that its effects are complete.
        progress = 0;
    }
    bool IsFor(const void *object) const override { return object == owner; }
    common::SharedString GetName() const override { return name_; }

    // By default a task belongs to itself. A test can give several tasks the same owner to remove
    // them together.
    const void *owner = this;
    std::atomic<int> progress = 1;
    // Shared by all tests in the process, so a test that reads it has to reset it first.
    static inline std::atomic<int> destroyed;

private:
    common::SharedString name_;
    std::function<void(Task &)> run_;
};

struct AsyncLoaderTest : testing::Test {
    AsyncLoaderTest() {
        // Set before any task exists, because StartLoad submits through this pointer.
        g_interfaces.asyncLoader = &loader;
        loader.RegisterFactory(ResType::Mesh, &cache);
        config.LoadFromMemory("<kivo><render EnableThreadedGPURes='false'/></kivo>");
        loader.Init(recorder, config);
    }
    ~AsyncLoaderTest() override {
        // The loader stops while the global pointer and the other members still exist, so a task
        // that ends now can use them.
        loader.Shutdown();
        g_interfaces.asyncLoader = nullptr;
    }

    // Blocks the loader thread until it is opened.
    struct Gate {
        explicit Gate(AsyncLoader &loader) : loader_(loader) {
            task.StartLoad();
            // Returns once the task is running, not merely queued. From then on, whatever a test
            // submits stays in the queue.
            begun.get_future().wait();
        }
        ~Gate() {
            // Opens first, because the task cannot end while the gate is closed. It is then
            // removed before the members that it uses are destroyed.
            Open();
            loader_.RemoveTask(&task);
        }
        void Open() {
            // A promise accepts one value and throws on a second, so opening again has to do
            // nothing. The destructor relies on this after a test has opened the gate itself.
            if (!isOpen) open.set_value();
            isOpen = true;
        }
        bool isOpen = false;
        std::promise<void> begun, open;
        Task task{"gate", [this](Task &) {
                      begun.set_value();
                      open.get_future().wait();
                  }};

    private:
        AsyncLoader &loader_;
    };

    // Creates the resource and its task without starting the load, which is up to StartLoad or a
    // wait. The caller has to release both results.
    AsyncData *Request(const char *path, SharedObject *&resource, AsyncPriority priority = AsyncPriority::Low) {
        AsyncData *task;
        resource = loader.LoadByType(path, ResType::Unknown, priority, &task, false);
        return task;
    }
    std::vector<std::string> QueuedNames(size_t count = 100) {
        std::vector<std::string> names;
        for (const auto &name : loader.GetQueuedNames(count)) names.push_back(name.c_str());
        return names;
    }

    tests::CapturedLog log;
    Cache cache;
    std::atomic<int> frame = 0;
    EventRecorderNull recorder;
    utils::XmlDoc config;
    // Declared last and so destroyed first, while the cache, the recorder and the frame counter
    // still exist. Tests move the frame counter to make the loader pause.
    AsyncLoader loader{frame};
};

TEST_F(AsyncLoaderTest, RunsTasksByPriorityAndThenInOrder) {
    std::vector<std::string> ran;
    // Runs on the loader thread. The list needs no lock, because the test reads it after the last
    // of these tasks is done.
    auto note = [&](Task &task) { ran.push_back(task.GetName().c_str()); };
    Task low("low", note), high("high", note), mid("mid", note), high2("high 2", note), none("none", note);
    low.priority = AsyncPriority::Low;
    high.priority = high2.priority = AsyncPriority::High;
    none.priority = AsyncPriority::None;
    {
        Gate gate(loader);
        for (Task *task : {&low, &none, &high, &mid, &high2}) task->StartLoad();
        EXPECT_EQ(loader.GetTaskCount(), 5u);
        // Higher priorities come first, and equal ones keep their order of submission: "high" was
        // submitted before "high 2". Priority None comes last.
        EXPECT_THAT(QueuedNames(), ElementsAre("high", "high 2", "mid", "low", "none"));
        EXPECT_THAT(QueuedNames(2), ElementsAre("high", "high 2"));
        EXPECT_TRUE(loader.IsQueued(&low));
        EXPECT_TRUE(loader.RemoveTask(&mid));
        EXPECT_FALSE(loader.RemoveTask(&mid));
        loader.WaitIdle(1); // gives up, because the loader is busy
    }
    // This task has the lowest priority, so once it is done, the others are too.
    loader.WaitTask(&none);
    EXPECT_THAT(ran, ElementsAre("high", "high 2", "low", "none"));
    // Waiting for a finished task returns at once.
    loader.WaitTask(&none);
    log.SetLevel(-10);
    // This task was removed and will never run, so the wait has to give up with a message instead
    // of blocking.
    loader.WaitTask(&mid);
    EXPECT_TRUE(log.Has("Wait Async Task Fail [mid]"));
}

TEST_F(AsyncLoaderTest, DetectsTheTypeFromThePath) {
    // The type follows from the last extension and is case-sensitive, so "a.gim.bak" and "a.GIM"
    // are unknown. A colon can separate an event from its bank, as in "a/b.fev:group/event", but
    // in "a:b.ogg" the extension after it counts.
    for (auto [path, type] : std::vector<std::pair<const char *, ResType>>{{"a.mtl", ResType::Material},
                                                                           {"a.b\\c.gim", ResType::Mesh},
                                                                           {"a.fx", ResType::Sfx},
                                                                           {"a/b.fev:group/event", ResType::SoundEvent},
                                                                           {"a:b.ogg", ResType::Sound},
                                                                           {"a.GIM", ResType::Unknown},
                                                                           {"a.gim.bak", ResType::Unknown},
                                                                           {"a/b", ResType::Unknown}})
        EXPECT_EQ(loader.GetResType(path), type) << path;
    // A type is not enough: only meshes have a factory here, so the other types fail as well. The
    // first number in the message is the type, which is 0 for "a/b", where none is found.
    for (auto [path, error] : {std::pair{"bank:event", "Unknown res file type [65][bank:event]"},
                               std::pair{"a/b", "Unknown res file type [0][a/b]"},
                               std::pair{"a.cmp", "Unknown res file type [37][a.cmp]"}}) {
        AsyncData *task = nullptr;
        EXPECT_EQ(loader.LoadRes(path, ResType::Unknown, AsyncPriority::High, &task), nullptr);
        // A failed request sets no task, so the caller has nothing to release.
        EXPECT_EQ(task, nullptr);
        EXPECT_TRUE(log.Has(error)) << error;
    }
    EXPECT_EQ(loader.LoadImmediate("", ResType::Mesh), nullptr);
    EXPECT_EQ(loader.LoadImmediate("missing.gim", ResType::Unknown), nullptr);
}

TEST_F(AsyncLoaderTest, LoadsImmediatelyOnTheRequestedThread) {
    EXPECT_FALSE(loader.IsThreadedGPURes());
    // Priority None without a place for the task means that the caller waits, but the loader
    // thread does the work. LoadImmediate below loads on the calling thread instead.
    SharedObject *waited = loader.LoadRes("a.gim", ResType::Unknown, AsyncPriority::None, nullptr);
    SharedObject *immediate = loader.LoadImmediate("b.gim", ResType::Unknown);
    EXPECT_EQ(static_cast<Cache::Resource *>(waited)->loadedBy, loader.GetThreadId());
    EXPECT_EQ(static_cast<Cache::Resource *>(immediate)->loadedBy, sys::CurrentThreadId());
    EXPECT_EQ(waited->GetLoadState(), LoadState::Loaded);
    {
        Gate gate(loader);
        // The resource is already loaded, so the call succeeds although the loader is blocked. It
        // adds a second reference, which is why the loop at the end releases this resource twice.
        EXPECT_EQ(loader.LoadRes("a.gim", ResType::Unknown, AsyncPriority::None, nullptr), waited) << "needs no task";
        SharedObject *urgent = loader.LoadRes("c.gim", ResType::Unknown, AsyncPriority::None, nullptr);
        EXPECT_EQ(static_cast<Cache::Resource *>(urgent)->loadedBy, sys::CurrentThreadId()) << "the loader is busy";
        urgent->Release();
    }
    // One load each for a, b and c. The second request for a did not load it again.
    EXPECT_EQ(cache.loads, 3);
    for (SharedObject *resource : {waited, waited, immediate}) resource->Release();
}

TEST_F(AsyncLoaderTest, LoadsInTheBackgroundAfterStartLoad) {
    cache.load = [](auto &resource) { return resource.GetName() == "bad.gim" ? -3 : 0; };
    for (auto [path, code] : {std::pair{"good.gim", 0}, std::pair{"bad.gim", -3}}) {
        SharedObject *resource;
        AsyncData *task = Request(path, resource);
        // The request alone queues nothing, and its progress of 1 means that it is still pending.
        EXPECT_FALSE(loader.IsQueued(task));
        EXPECT_EQ(task->GetProgress(), 1);
        EXPECT_EQ(task->GetResource(), resource);
        task->StartLoad();
        loader.WaitResTask(resource);
        // The progress ends as the result of the load: 0 for the good file and -3 for the bad one.
        EXPECT_EQ(task->GetProgress(), code);
        task->Release();
        resource->Release();
    }
}

TEST_F(AsyncLoaderTest, ATaskByNameKeepsAReferenceToItsResource) {
    AsyncData *found = loader.CreateResTask("a.gim");
    AsyncData *missing = loader.CreateResTask("missing.gim");
    // The task knows just a name so far. The value 0xFFFF marks it as not started, even for a file
    // that exists.
    EXPECT_EQ(found->GetProgress(), 0xFFFF);
    for (AsyncData *task : {found, missing}) {
        task->StartLoad();
        loader.WaitTask(task);
    }
    EXPECT_EQ(found->GetProgress(), 0);
    // The task holds the one reference to the resource, so releasing the task below also destroys
    // the resource.
    EXPECT_EQ(found->GetResource()->GetRefCount(), 1);
    // No resource was found, so there is no load result to report, and the progress is -1.
    EXPECT_EQ(missing->GetProgress(), -1);
    found->Release();
    missing->Release();
    EXPECT_EQ(cache.alive, 0);
}

TEST_F(AsyncLoaderTest, DeletingAResourceCancelsItsTasks) {
    // Keeps the tasks from running before their resources are released.
    Gate gate(loader);
    SharedObject *unstarted, *queued, *kept;
    AsyncData *tasks[] = {Request("a.gim", unstarted), Request("b.gim", queued), Request("c.gim", kept)};
    tasks[1]->StartLoad();
    tasks[2]->StartLoad();
    unstarted->Release();
    queued->Release();
    // Two resources are gone although their tasks still exist, so a task from a request does not
    // keep its resource alive.
    EXPECT_EQ(cache.alive, 1);
    EXPECT_THAT(QueuedNames(), ElementsAre("c.gim"));
    EXPECT_EQ(tasks[0]->GetProgress(), -1);
    EXPECT_EQ(tasks[1]->GetProgress(), -1);
    // The task forgets the resource, or it would point to freed memory. The task itself stays
    // valid until the test releases it.
    EXPECT_EQ(tasks[1]->GetResource(), nullptr);
    tasks[0]->StartLoad(); // finds nothing to do
    gate.Open();
    loader.WaitResTask(kept);
    for (AsyncData *task : tasks) task->Release();
    EXPECT_EQ(cache.loads, 1);
    kept->Release();
}

TEST_F(AsyncLoaderTest, RemoveTasksForWaitsForARunningTask) {
    std::promise<void> begun;
    Task running("running", [&](Task &task) {
        // The loop ends when the loader sets the flag, so the test would hang if the removal
        // waited without cancelling.
        begun.set_value();
        while (!task.cancelled) std::this_thread::yield();
    });
    Task queued("queued");
    // Only its address is used, as a key, so it needs no value.
    int owner;
    running.owner = queued.owner = &owner;
    running.StartLoad();
    queued.StartLoad();
    begun.get_future().wait();
    loader.RemoveTasksFor(&owner);
    // The running task has come to its end before the removal returns. The queued one still has a
    // progress of 1, because it never ran.
    EXPECT_EQ(running.GetProgress(), 0);
    EXPECT_EQ(queued.GetProgress(), 1);
    loader.WaitIdle(-1);
}

// The owner of a task releases it when it is done. If the loader still used the task, the owner would have to wait
// for the loader thread.
TEST_F(AsyncLoaderTest, ATaskIsDoneOnlyWhenTheLoaderNoLongerUsesIt) {
    struct Slow final : common::AsyncRecordTask {
        void Execute() override {
            // Reports success early and then stays in Execute until the test lets it end.
            progress_ = 0;
            hasReported.set_value();
            mayEnd.get_future().wait();
        }
        bool IsFor(const void *) const override { return false; }
        common::SharedString GetName() const override { return common::SharedString("slow"); }
        std::promise<void> hasReported, mayEnd;
    };
    auto &task = *new Slow;
    task.StartLoad();
    task.hasReported.get_future().wait();
    // The task has already stored 0, but callers must still see it as pending, because the loader
    // thread is inside it.
    EXPECT_GT(task.GetProgress(), 0);
    task.mayEnd.set_value();
    // The loader finishes at some moment after the signal, so the test polls instead of checking
    // once.
    EXPECT_TRUE(tests::Eventually([&] { return task.GetProgress() == 0; }));
    task.Release();
}

TEST_F(AsyncLoaderTest, CancelRemovesATaskFromTheLoaderAndTheGame) {
    struct Game final : tests::FakeGame {
        Game() { kivo::game::SetCurrent(this); }
        ~Game() { kivo::game::SetCurrent(nullptr); }
        // Keeps the object whose events the game was told to drop.
        void RemoveEvents(const void *object) override { lost = object; }
        const void *lost = nullptr;
    } game;
    struct Named final : common::AsyncRecordTask {
        void Execute() override { progress_ = 0; }
        bool IsFor(const void *) const override { return false; }
        common::SharedString GetName() const override { return "named"; }
    } cancelled, run;
    log.SetLevel(-10);
    {
        // Both tasks stay in the queue until the end of this block, so the cancel surely comes
        // before the run.
        Gate gate(loader);
        cancelled.StartLoad();
        run.StartLoad();
        cancelled.Cancel();
    }
    // The task was submitted after the cancelled one. When it is done, the loader has passed the
    // place where the other would have run.
    loader.WaitTask(&run);
    EXPECT_EQ(game.lost, &cancelled);
    EXPECT_EQ(cancelled.GetProgress(), 1);
    EXPECT_EQ(run.GetProgress(), 0);
    EXPECT_TRUE(log.Has("Start Execute. record_async_id:0, m_record_data_type:0 jobname:named"));
}

// Three threads request, release, and poll resources at random moments, sometimes synchronously.
TEST_F(AsyncLoaderTest, SupportsReleasesInAnyOrder) {
    auto play = [&](unsigned seed) {
        // Fixed seeds repeat the same choices in each run. The interleaving of the threads still
        // varies.
        std::minstd_rand random(seed);
        for (int i = 0; i < 1500; ++i) {
            // Eight names for three threads make collisions frequent, so a resource is often
            // requested while another thread drops its last reference.
            std::string path = "file" + std::to_string(random() % 8) + ".gim";
            if (random() % 4 == 0) {
                SharedObject *resource = loader.LoadRes(path.c_str(), ResType::Unknown, AsyncPriority::None, nullptr);
                EXPECT_EQ(resource->GetLoadState(), LoadState::Loaded);
                resource->Release();
                continue;
            }
            SharedObject *resource;
            AsyncData *task = Request(path.c_str(), resource, AsyncPriority(1 + random() % 3));
            // About one task in eight is never started. The next line may still wait for it, and
            // that wait has to return.
            if (random() % 8) task->StartLoad();
            if (random() % 4 == 0) loader.WaitTask(task);
            for (auto spins = random() % 200; spins > 0; --spins) task->GetProgress();
            // Releases in both orders. In the first, the task is polled after its resource may be
            // gone.
            if (random() % 2) {
                resource->Release();
                task->GetProgress();
                task->Release();
            } else {
                task->Release();
                resource->Release();
            }
        }
    };
    // The threads join at the end of the scope, before the loader shuts down and the cache checks
    // that nothing is left.
    std::jthread second(play, 2), third(play, 3);
    play(1);
}

TEST_F(AsyncLoaderTest, WaitingNeverDeadlocks) {
    // Waits for resources whose load has not started, on the main thread and inside a task.
    SharedObject *first, *second, *third;
    AsyncData *tasks[] = {Request("a.gim", first), Request("b.gim", second), Request("c.gim", third)};
    // Nobody has started this task, so a wait for the loader alone would never end.
    loader.WaitResTask(first);
    EXPECT_EQ(first->GetLoadState(), LoadState::Loaded);
    Task inner("inner");
    // Runs on the loader thread itself. Nobody else would serve the tasks that it waits for, so
    // each wait has to get the work done here. The wait for the outer task, which is still
    // running, has to return at once.
    Task outer("outer", [&](Task &) {
        tasks[1]->StartLoad();
        loader.WaitResTask(second);
        inner.StartLoad();
        loader.WaitTask(&inner);
        loader.WaitTask(&outer);
        SharedObject *resource = loader.LoadRes("d.gim", ResType::Unknown, AsyncPriority::None, nullptr);
        resource->Release();
    });
    outer.StartLoad();
    loader.WaitTask(&outer);
    EXPECT_EQ(second->GetLoadState(), LoadState::Loaded);
    EXPECT_EQ(inner.GetProgress(), 0);

    // Waits for a resource whose task is removed in the meantime.
    {
        Gate gate(loader);
        tasks[2]->StartLoad();
        std::jthread waiting([&] { loader.WaitResTask(third); });
        // Gives the other thread time to begin its wait. The expected result is the same if it is
        // late.
        std::this_thread::sleep_for(1ms);
        // The waiting thread is joined before the gate opens, as it is declared later. It
        // therefore has to notice the removal and load the resource without the loader.
        loader.RemoveTask(tasks[2]);
    }
    EXPECT_EQ(third->GetLoadState(), LoadState::Loaded);
    for (AsyncData *task : tasks) task->Release();
    for (SharedObject *resource : {first, second, third}) resource->Release();
}

TEST_F(AsyncLoaderTest, WaitingSkipsTasksThatHaveNotStarted) {
    frame = 11; // makes the loader pause before its next task
    std::promise<void> end;
    // Blocks until the test sets the promise, which it does after the wait. If the wait depended
    // on this task, neither would ever end.
    Task other("other", [&](Task &) { end.get_future().wait(); });
    SharedObject *resource;
    AsyncData *task = Request("a.gim", resource);
    other.StartLoad();
    task->StartLoad();
    loader.WaitResTask(resource);
    EXPECT_EQ(resource->GetLoadState(), LoadState::Loaded);
    end.set_value();
    loader.WaitTask(task);
    task->Release();
    resource->Release();
}

TEST_F(AsyncLoaderTest, WaitingUsesALoadThatAnotherThreadStarted) {
    SharedObject *resource;
    AsyncData *task = Request("a.gim", resource);
    std::promise<void> begun;
    cache.load = [&](auto &) {
        // A second load of the resource would throw here, because a promise takes one value. The
        // test thus also shows that the load is not repeated.
        begun.set_value();
        std::this_thread::sleep_for(5ms);
        return 0;
    };
    // A running task. The loader asks it whether it loads the resource. At that moment, another thread starts to load
    // the resource.
    struct Running final : common::AsyncRecordTask {
        explicit Running(std::function<void()> onProgress) : onProgress(std::move(onProgress)) {}
        void Execute() override {
            hasBegun.set_value();
            mayEnd.get_future().wait();
        }
        // The comma runs the hook first and then answers no.
        bool IsFor(const void *) const override { return onProgress(), false; }
        common::SharedString GetName() const override { return "running"; }
        const std::function<void()> onProgress;
        std::promise<void> hasBegun, mayEnd;
    };
    // Declared before the running task, whose hook starts this thread.
    std::jthread faster;
    Running running([&] {
        // The loader may ask more than once, but the load is started a single time.
        if (faster.joinable()) return;
        faster = std::jthread([&] { resource->EnsureLoaded(); });
        // Returns once the load is under way. The loader then goes on with a resource that is
        // neither unloaded nor loaded.
        begun.get_future().wait();
    });
    running.StartLoad();
    running.hasBegun.get_future().wait();
    loader.WaitResTask(resource);
    EXPECT_EQ(resource->GetLoadState(), LoadState::Loaded);
    running.mayEnd.set_value();
    loader.WaitTask(&running);
    // Assigning an empty thread joins the old one. It still uses the resource, so this has to come
    // before the release.
    faster = {};
    task->Release();
    resource->Release();
}

TEST_F(AsyncLoaderTest, CircularDependenciesFail) {
    std::promise<void> begun[2];
    // A promise gives out its future once, so both threads share these copies.
    auto areBothBegun = [&, both = std::array{begun[0].get_future().share(), begun[1].get_future().share()}] {
        for (const auto &one : both) one.wait();
    };
    cache.load = [&](Cache::Resource &resource) {
        bool isFirst = resource.GetName() == "a.gim";
        begun[isFirst].set_value();
        // Holds each load until the other has begun. Otherwise one file could finish before the
        // other asks for it, and there would be no circle.
        areBothBegun();
        SharedObject *other = loader.LoadImmediate(isFirst ? "b.gim" : "a.gim", ResType::Unknown);
        // The load that detects the circle gets an unfinished resource back and fails. The load
        // that waits for it then sees the failure and fails too, so the result does not depend on
        // which thread is first.
        bool isLoaded = other->GetLoadState() == LoadState::Loaded;
        other->Release();
        return isLoaded ? 0 : -1;
    };
    std::jthread other([&] { loader.LoadImmediate("b.gim", ResType::Unknown)->Release(); });
    SharedObject *resource = loader.LoadRes("a.gim", ResType::Unknown, AsyncPriority::None, nullptr);
    EXPECT_EQ(resource->GetLoadState(), LoadState::Failed);
    resource->Release();
    other.join();
    // Leaves out the start of the name, because either file can be the one that closes the circle.
    EXPECT_TRUE(log.Has(".gim] needs itself to load"));
}

TEST_F(AsyncLoaderTest, PausesForTheMainThread) {
    Task task("task");
    // A pause is due when more than ten frames have passed since the last one: 10 is not enough,
    // 11 is. After Resume in frame 11, the next is due in frame 22.
    frame = 10;
    EXPECT_FALSE(loader.IsPausing());
    frame = 11;
    EXPECT_TRUE(loader.IsPausing()) << "it has nothing to do";
    loader.Resume();
    EXPECT_FALSE(loader.IsPausing());
    {
        Gate gate(loader);
        frame = 22;
        task.StartLoad();
        EXPECT_FALSE(loader.IsPausing()) << "a task is running";
    }
    while (!loader.IsPausing()) std::this_thread::yield();
    // The loader pauses between two tasks, so the queued task cannot run before this call.
    loader.Resume();
    loader.WaitTask(&task);
    EXPECT_FALSE(loader.IsPausing());
}

TEST_F(AsyncLoaderTest, ShutdownReleasesRemainingTasks) {
    // Other tests have counted here as well.
    Task::destroyed = 0;
    auto gate = std::make_unique<Gate>(loader);
    auto *kept = new Task("kept"), *left = new Task("left");
    left->autoRelease = true;
    kept->StartLoad();
    left->StartLoad();
    // Opens the gate once Shutdown has cancelled its task. Shutdown waits for the running task, so
    // it could not return without this second thread.
    std::jthread opening([&] {
        while (!gate->task.cancelled) std::this_thread::yield();
        gate->Open();
    });
    loader.Shutdown();
    // The loader released the task marked for it, and the other one still belongs to the test.
    EXPECT_EQ(Task::destroyed, 1);
    kept->Release();
    auto *late = new Task("late", [](Task &) { ADD_FAILURE() << "too late to run"; });
    late->autoRelease = true;
    // The loader takes no more tasks but still has to release this one, or it would leak. With the
    // kept task, that makes three.
    late->StartLoad();
    EXPECT_EQ(Task::destroyed, 3);
    // There is no loader thread to wait for any more, so the caller loads the resource itself.
    SharedObject *resource = loader.LoadRes("a.gim", ResType::Unknown, AsyncPriority::None, nullptr);
    EXPECT_EQ(resource->GetLoadState(), LoadState::Loaded) << "modules may still load while they end";
    resource->Release();
}

TEST_F(AsyncLoaderTest, ReportsTheTimeOfTasksAndWaits) {
    struct Listener final : IAsyncTaskListener {
        void OnTaskDone(const char *name, double milliseconds, bool asynchronous) override {
            // Reports come from the loader thread and from the waiting thread.
            std::lock_guard lock(mutex);
            // The load sleeps for 5 ms. The lower limit leaves room for the precision of the
            // clock.
            EXPECT_GE(milliseconds, 4);
            done.insert(std::string(asynchronous ? "A " : "") + name);
        }
        std::mutex mutex;
        std::multiset<std::string> done;
    } listener;
    // The threshold of 2 ms is below the 5 ms of the load, so the wait on this thread counts as
    // blocking.
    common::CommonSettings settings{.gameThreadId = sys::CurrentThreadId(), .blockingThresholdMs = 2};
    g_interfaces.commonSettings = &settings;
    loader.SetTaskListener(&listener);
    log.SetLevel(-10); // logs the start of the wait
    // Holds the load until the wait is in the log, so the measured wait covers the whole sleep.
    cache.load = [&](auto &) {
        while (!log.Has("Wait Res Task [a.gim]")) std::this_thread::yield();
        std::this_thread::sleep_for(5ms);
        return 0;
    };
    loader.LoadRes("a.gim", ResType::Unknown, AsyncPriority::None, nullptr)->Release();
    loader.SetTaskListener(nullptr);
    // The loader has to be idle before the test reads the reports without a lock and the listener
    // goes out of scope.
    loader.WaitIdle(-1);
    // One load gives two reports, one for the work in the background and one for the wait. The set
    // sorts the capital "A" first.
    EXPECT_THAT(listener.done, ElementsAre("A a.gim", "a.gim"));
    EXPECT_TRUE(log.Has("[GameThreadBlocking] WaitResTask a.gim "));
    g_interfaces.commonSettings = nullptr;
}

TEST_F(AsyncLoaderTest, AReplayRepeatsTheRecordedProgress) {
    struct Game final : tests::FakeGame {
        explicit Game(IEventRecorder &recorder) : recorder_(recorder) { kivo::game::SetCurrent(this); }
        ~Game() { kivo::game::SetCurrent(nullptr); }
        RecordMode GetRecordMode() const override { return recorder_.GetMode(); }

    private:
        IEventRecorder &recorder_;
    };
    tests::FakeRecorder recording;
    Game game(recording);
    g_interfaces.eventRecorder = &recording;
    // Both kinds have to be known to the recorder before the first request is recorded.
    for (RecordKind kind : {RecordKind{AsyncRequestRecordData::kKind, AsyncRequestRecordData::Create},
                            RecordKind{common::AsyncReplyRecordData::kKind, common::AsyncReplyRecordData::Create}})
        recording.RegisterKind(kind);
    recording.mode = RecordMode::Recording;
    // Requests the file, and polls once before the load and once after it.
    auto play = [&](const char *path) -> std::vector<int> {
        AsyncData *task;
        SharedObject *resource = loader.LoadRes(path, ResType::Unknown, AsyncPriority::Mid, &task);
        if (!resource) return {};
        std::vector<int> progress{task->GetProgress()};
        // Forces the load between the two polls, so the recording is exactly 1 and then 0. A
        // replay leaves this out, and its values have to come from the recording.
        if (recording.mode == RecordMode::Recording) resource->EnsureLoaded();
        progress.push_back(task->GetProgress());
        EXPECT_EQ(resource->GetLoadState(), LoadState::Loaded) << "also where the replay is ahead of the load";
        task->Release();
        resource->Release();
        return progress;
    };
    // Polls the task three times. `asks` is the number of polls before it starts.
    auto poll = [&](AsyncData *task, size_t asks) {
        std::vector<int> progress;
        for (size_t i = 0; i < 3; ++i) {
            if (i == asks) {
                task->StartLoad();
                // In a replay that starts the task at once, the work is done before the first
                // poll, so it is ahead of the recording. With one poll before the start, there is
                // no wait, and the work may lag behind.
                if (recording.mode == RecordMode::Recording || asks == 0) loader.WaitTask(task);
            }
            progress.push_back(task->GetProgress());
        }
        return progress;
    };
    struct Work final : common::AsyncRecordTask {
        void Execute() override { progress_ = 0, hasRun = true; }
        bool IsFor(const void *) const override { return false; }
        common::SharedString GetName() const override { return "work"; }
        bool hasRun = false;
    };
    auto work = [&](size_t asks) {
        // Releases the task at the end of the scope.
        const common::Held<Work> task(new Work);
        std::vector<int> progress = poll(task.get(), asks);
        // Also holds for a replay that does not wait: a reported 0 must mean that the work is
        // done.
        EXPECT_TRUE(task->hasRun);
        return progress;
    };
    // Lets a task find the file.
    auto find = [&](const char *path, size_t asks) {
        AsyncData *task = loader.CreateResTask(path);
        task->priority = AsyncPriority::Mid;
        const std::vector<int> progress = poll(task, asks);
        const bool isLoaded = task->GetResource() && task->GetResource()->GetLoadState() == LoadState::Loaded;
        // The resource is loaded exactly when the last poll says 0, so a replay must not report
        // success too early.
        EXPECT_EQ(isLoaded, progress.back() == 0) << path;
        task->Release();
        return progress;
    };
    const char *paths[] = {"a.gim", "missing.gim", "b.gim"};
    std::vector<std::vector<int>> recorded, replayed;
    for (const char *path : paths) recorded.push_back(play(path));
    EXPECT_THAT(recorded, ElementsAre(ElementsAre(1, 0), ElementsAre(), ElementsAre(1, 0)));
    // Each request adds 0x200 and each poll 0x201. The missing file has a request but no task to
    // poll, so it adds a single entry.
    EXPECT_THAT(recording.recorded, ElementsAre(0x200, 0x201, 0x201, 0x200, 0x200, 0x201, 0x201));
    // The explicit length is needed because the text contains zero bytes, at which a plain literal
    // would end.
    EXPECT_EQ(recording.bytes.written.substr(4, 18), std::string("\6\0\0\0a.gim\0\0\0\0\0\2\0\0\0", 18));

    for (const char *path : {"early.gim", "late.gim", "missing.gim"}) recorded.push_back(find(path, 1));
    // The first poll comes before the start and gives 0xFFFF. The polls after the wait give the
    // result, 0 or -1.
    EXPECT_THAT(std::span(recorded).last(3),
                ElementsAre(ElementsAre(0xFFFF, 0, 0), ElementsAre(0xFFFF, 0, 0), ElementsAre(0xFFFF, -1, -1)));
    for (int i = 0; i < 2; ++i) recorded.push_back(work(1));
    EXPECT_THAT(std::span(recorded).last(2), testing::Each(ElementsAre(1, 0, 0)));

    recording.Replay();
    // Repeats the calls in the order of the recording, since each one takes the next recorded
    // entry.
    for (const char *path : paths) replayed.push_back(play(path));
    // Was recorded with one poll before the start. Now the file is loaded before the first poll,
    // which must still give 0xFFFF.
    replayed.push_back(find("early.gim", 0));
    replayed.push_back(find("late.gim", 1));
    replayed.push_back(find("missing.gim", 1));
    // The same for plain work: the first run is ahead of its recording, and the second follows it.
    for (size_t asks : {0, 1}) replayed.push_back(work(asks));
    EXPECT_EQ(replayed, recorded);
    // The recording has no entry left for this request, so it fails with a message instead of
    // loading.
    EXPECT_TRUE(play("a.gim").empty());
    EXPECT_TRUE(log.Has("data miss in AsyncRequestRecordData Replay."));
    // The recorder is local to this test, so the global pointer must not outlive it.
    g_interfaces.eventRecorder = nullptr;
}

} // namespace
} // namespace kivo::game
