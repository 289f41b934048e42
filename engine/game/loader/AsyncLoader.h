#pragma once

#include "engine/framework/Thread.h"
#include "engine/loading/IAsyncLoader.h"

#include <chrono>
#include <condition_variable>
#include <map>
#include <mutex>
#include <optional>
#include <unordered_map>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::game {

class IEventRecorder;
class ResTask;

// The tasks wait in a heap under one lock; a task runs without it. Whoever waits says what for, and is woken by
// whatever may have changed that: the end of a task or of a load, a task that was taken out.
class AsyncLoader final : public IAsyncLoader {
public:
    // Looks at the number of the game's frame to know when to stand still.
    explicit AsyncLoader(const std::atomic<int> &frame) : frame_(frame) {}
    ~AsyncLoader() override { Shutdown(); }

    // Starts the thread. Tasks may be there already.
    void Init(IEventRecorder &recorder, const utils::XmlDoc &config);
    // Ends the thread after its current task and drops the tasks that still wait: it releases those that nobody keeps.
    void Shutdown();

    void Submit(common::AsyncData *task) override;
    bool RemoveTask(common::AsyncData *task) override;
    void RemoveTasksFor(const void *object) override;
    void WaitTask(common::AsyncData *task) override;
    void WaitResTask(SharedObject *resource) override;
    void WaitIdle(int milliseconds) override;
    void OnResSettled() override;

    size_t GetTaskCount() const override;
    bool IsQueued(const common::AsyncData *task) const override;
    std::vector<common::SharedString> GetQueuedNames(size_t count) const override;
    void SetTaskListener(IAsyncTaskListener *listener) override { listener_ = listener; }

    ResType GetResType(const char *path) const override;
    void RegisterFactory(ResType type, IResFactory *factory) override;
    SharedObject *LoadRes(const char *path, ResType type, common::AsyncPriority priority,
                          common::AsyncData **task) override;
    SharedObject *LoadImmediate(const char *path, ResType type) override;
    SharedObject *LoadByType(const char *path, ResType type, common::AsyncPriority priority, common::AsyncData **task,
                             bool immediate) override;
    common::AsyncData *CreateResTask(const char *name) override;

    void SetResObjectCache(bool on) override { cachesResObjects_ = on; }
    bool GetResObjectCache() const override { return cachesResObjects_; }
    void SetThreadedGPURes(bool on) override { threadedGPURes_ = on; }
    bool IsThreadedGPURes() const override { return threadedGPURes_; }

    uint32_t GetThreadId() const override { return threadId_; }
    bool IsPausing() const override;
    void Resume() override;

    // A task that points to a resource which its maker holds. The resource's end undoes it.
    void Attach(ResTask &task, SharedObject &resource);
    void Detach(ResTask &task);
    // What the task's resource says, or else the task.
    int32_t GetLoadCode(const ResTask &task) const;

private:
    using Lock = std::unique_lock<std::mutex>;

    struct QueuedTask {
        uint64_t rank; // the highest runs first
        common::AsyncData *task;
        friend bool operator<(const QueuedTask &a, const QueuedTask &b) { return a.rank < b.rank; }
    };
    // Both stand on the stacks of those who wait.
    struct TaskWait {
        const common::AsyncData *task;
        std::optional<bool> hasRun = {}; // false: it was taken out instead
    };
    struct ResWait {
        const SharedObject *resource;
        uint32_t threadId;
    };

    static int32_t ThreadMain(void *self);
    void Work();
    void SetLevel(int level);
    common::AsyncData &TakeFirst();
    void Run(common::AsyncData &task, Lock &lock);
    bool IsPauseDue() const { return waitingCount_ == 0 && frame_ - resumeFrame_ > kFramesBetweenPauses; }
    void OfferPause(Lock &lock);

    bool IsLoaderThread() const { return threadId_ == sys::CurrentThreadId(); }
    bool IsRunning(const common::AsyncData *task) const;
    void Unqueue(common::AsyncData &task);
    template <class Done>
    void WaitUntil(Lock &lock, Done done, int milliseconds = -1);
    bool WaitForEnd(const common::AsyncData &task, Lock &lock);
    void EndWaits(const common::AsyncData &task, bool hasRun);
    bool IsItsTurn(const SharedObject &resource) const;
    bool WaitsForItself(const ResWait &wait) const;

    IResFactory *FindFactory(const char *path, ResType type) const;
    void LoadAndWait(SharedObject &resource);
    void DetachAll(const void *object);

    static constexpr int kFramesBetweenPauses = 10;
    static constexpr std::chrono::milliseconds kLongestPause{10};

    const std::atomic<int> &frame_;
    sys::Thread thread_;
    std::atomic<uint32_t> threadId_ = 0; // 0: no thread
    int level_ = 0;                      // the loader thread's own
    std::atomic<IAsyncTaskListener *> listener_ = nullptr;
    std::atomic<bool> cachesResObjects_ = true;
    std::atomic<bool> threadedGPURes_ = true;

    mutable std::mutex mutex_;                 // guards all that follows
    std::condition_variable work_;             // the loader thread waits here
    std::condition_variable changed_;          // and everybody else here
    std::vector<QueuedTask> queue_;            // a heap
    std::vector<common::AsyncData *> running_; // several when one of them waits for another
    uint64_t submittedCount_ = 0;
    uint64_t endedCount_ = 0;
    int waitingCount_ = 0;
    std::vector<TaskWait *> taskWaits_;
    std::vector<ResWait *> resWaits_;
    std::unordered_multimap<const void *, ResTask *> attached_; // by resource
    std::map<ResType, IResFactory *> factories_;
    bool isStopping_ = false;
    bool isPausing_ = false;
    int resumeFrame_ = 0;
    int offeredFrame_ = -1;
};

} // namespace kivo::game
