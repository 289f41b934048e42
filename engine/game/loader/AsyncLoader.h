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

// Runs tasks on the loader thread. They wait in a heap under one lock, which is not held while a task runs. Threads
// that wait for something are woken when it may have happened: when a task or a load has ended, or a task was removed.
class AsyncLoader final : public IAsyncLoader {
public:
    // `frame` is the number of the game's current frame, by which the loader decides when to pause.
    explicit AsyncLoader(const std::atomic<int> &frame) : frame_(frame) {}
    ~AsyncLoader() override { Shutdown(); }

    // Starts the thread. Tasks may have been submitted before.
    void Init(IEventRecorder &recorder, const utils::XmlDoc &config);
    // Ends the thread after its current task. Removes the tasks that are still waiting, and releases those with
    // `autoRelease`.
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

    // Connects a task to a resource that its creator owns. When the resource is destroyed, the task is detached
    // automatically.
    void Attach(ResTask &task, SharedObject &resource);
    void Detach(ResTask &task);
    // Returns the load code of the task's resource, or of the task itself if it has none.
    int32_t GetLoadCode(const ResTask &task) const;

private:
    using Lock = std::unique_lock<std::mutex>;

    struct QueuedTask {
        uint64_t rank; // the highest runs first
        common::AsyncData *task;
        friend bool operator<(const QueuedTask &a, const QueuedTask &b) { return a.rank < b.rank; }
    };
    // Both are on the stack of the waiting thread.
    struct TaskWait {
        const common::AsyncData *task;
        std::optional<bool> hasRun = {}; // false: the task was removed instead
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
    void PauseForMainThread(Lock &lock);

    bool IsLoaderThread() const { return threadId_ == sys::CurrentThreadId(); }
    bool IsRunning(const common::AsyncData *task) const;
    void Unqueue(common::AsyncData &task);
    template <class Done>
    void WaitUntil(Lock &lock, Done done, int milliseconds = -1);
    bool WaitForEnd(const common::AsyncData &task, Lock &lock);
    void EndWaits(const common::AsyncData &task, bool hasRun);
    bool IsNextToLoad(const SharedObject &resource) const;
    bool IsDeadlock(const ResWait &wait) const;

    IResFactory *FindFactory(const char *path, ResType type) const;
    void LoadAndWait(SharedObject &resource);
    void DetachAll(const void *object);

    static constexpr int kFramesBetweenPauses = 10;
    static constexpr std::chrono::milliseconds kMaxPause{10};

    const std::atomic<int> &frame_;
    sys::Thread thread_;
    std::atomic<uint32_t> threadId_ = 0; // 0: no thread
    int level_ = 0;                      // only used by the loader thread
    std::atomic<IAsyncTaskListener *> listener_ = nullptr;
    std::atomic<bool> cachesResObjects_ = true;
    std::atomic<bool> threadedGPURes_ = true;

    mutable std::mutex mutex_;                 // guards everything below
    std::condition_variable work_;             // the loader thread waits here
    std::condition_variable changed_;          // all other threads wait here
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
    int lastPauseFrame_ = -1;
};

} // namespace kivo::game
