#include "engine/game/loader/AsyncLoader.h"

#include "engine/common/CommonSettings.h"
#include "engine/common/log/LogPrint.h"
#include "engine/framework/Clock.h"
#include "engine/game/loader/AsyncRequestRecordData.h"
#include "engine/game/loader/ResTask.h"
#include "engine/loading/IEventRecorder.h"
#include "engine/loading/RecordData.h"
#include "engine/loading/SharedObject.h"
#include "engine/utils/xml/XmlDoc.h"

#include <algorithm>

namespace kivo::game {

using common::AsyncData;
using common::AsyncPriority;
using common::g_interfaces;
using common::LogPrint;

namespace {

// Levels of sys::Thread, by the priority of the task. Below 3, a thread takes long to wake up, and the game often waits
// for urgent tasks.
constexpr int kThreadLevels[] = {0, 0, 1, 3, 3};
constexpr int kIdleLevel = 3; // also the level of a new thread

// Reports the duration of a task to the listener, if there is one.
class TaskTimer {
public:
    TaskTimer(IAsyncTaskListener *listener, const AsyncData &task, bool asynchronous)
        : listener_(listener), asynchronous_(asynchronous) {
        if (!listener_) return;
        name_ = task.GetName().View();
        start_ = sys::GetTimeMs();
    }
    ~TaskTimer() {
        if (!listener_) return;
        const char *name = name_.empty() ? "Unknown task!" : name_.c_str();
        listener_->OnTaskDone(name, sys::GetTimeMs() - start_, asynchronous_);
    }

private:
    IAsyncTaskListener *listener_;
    const bool asynchronous_;
    std::string name_;
    double start_ = 0;
};

} // namespace

// The thread.

void AsyncLoader::Init(IEventRecorder &recorder, const utils::XmlDoc &config) {
    bool threadedGPURes;
    config->GetAttributeBool("render", "EnableThreadedGPURes", threadedGPURes, true);
    threadedGPURes_ = threadedGPURes;
    recorder.RegisterKind({AsyncRequestRecordData::kKind, AsyncRequestRecordData::Create});
    recorder.RegisterKind({common::AsyncReplyRecordData::kKind, common::AsyncReplyRecordData::Create});
    {
        Lock lock(mutex_);
        isStopping_ = false;
        level_ = kIdleLevel;
        thread_.Start(ThreadMain, this);
        threadId_ = thread_.GetId();
    }
    g_interfaces.log->RegisterThread(common::LogThread::Loader, threadId_);
}

int32_t AsyncLoader::ThreadMain(void *self) {
    static_cast<AsyncLoader *>(self)->Work();
    return 0;
}

void AsyncLoader::Work() {
    Lock lock(mutex_);
    while (!isStopping_) {
        if (!queue_.empty()) PauseForMainThread(lock);
        if (queue_.empty()) {
            SetLevel(kIdleLevel);
            work_.wait(lock, [this] { return isStopping_ || !queue_.empty(); });
        } else if (!isStopping_) {
            Run(TakeFirst(), lock);
        }
    }
}

void AsyncLoader::SetLevel(int level) {
    if (level != level_) thread_.SetPriority(level);
    level_ = level;
}

AsyncData &AsyncLoader::TakeFirst() {
    std::pop_heap(queue_.begin(), queue_.end());
    AsyncData &task = *queue_.back().task;
    queue_.pop_back();
    task.isQueued = false;
    return task;
}

void AsyncLoader::Run(AsyncData &task, Lock &lock) {
    const bool releases = task.autoRelease;
    SetLevel(kThreadLevels[std::min(size_t(task.priority), std::size(kThreadLevels) - 1)]);
    running_.push_back(&task);
    task.isRunning = true;
    lock.unlock();
    {
        TaskTimer timer(listener_, task, true);
        task.Execute();
    }
    lock.lock();
    running_.pop_back();
    task.awaitedWork = AsyncData::leftWork;
    task.isRunning = false;
    ++endedCount_;
    EndWaits(task, true);
    if (!releases) return;
    lock.unlock();
    task.Release();
    lock.lock();
}

// Waits for a moment, so that the main thread can do what must not run during a load. Once per frame is enough, because
// the main thread may be busy for long.
void AsyncLoader::PauseForMainThread(Lock &lock) {
    if (!IsPauseDue() || lastPauseFrame_ == frame_) return;
    lastPauseFrame_ = frame_;
    isPausing_ = true;
    work_.wait_for(lock, kMaxPause, [this] { return !isPausing_ || waitingCount_ > 0 || isStopping_; });
    isPausing_ = false;
}

bool AsyncLoader::IsPausing() const {
    Lock lock(mutex_);
    bool isIdle = queue_.empty() && running_.empty();
    return isPausing_ || (isIdle && IsPauseDue());
}

void AsyncLoader::Resume() {
    {
        Lock lock(mutex_);
        isPausing_ = false;
        resumeFrame_ = frame_;
    }
    work_.notify_one();
}

void AsyncLoader::Shutdown() {
    {
        Lock lock(mutex_);
        isStopping_ = true;
        for (AsyncData *task : running_) task->cancelled = true;
    }
    work_.notify_one();
    thread_.Join();
    threadId_ = 0;

    std::vector<AsyncData *> left;
    {
        Lock lock(mutex_);
        while (!queue_.empty()) {
            AsyncData &task = TakeFirst();
            if (task.autoRelease) left.push_back(&task);
            EndWaits(task, false);
        }
    }
    for (AsyncData *task : left) task->Release();
    AsyncRequestRecordData::ReleaseReplayed();
}

// Tasks.

void AsyncLoader::Submit(AsyncData *task) {
    constexpr int priorityShift = 56;
    Lock lock(mutex_);
    if (task->isQueued) return;
    ++submittedCount_;
    task->sequence = static_cast<int32_t>(submittedCount_ & INT32_MAX);
    if (isStopping_) {
        lock.unlock();
        if (task->autoRelease) task->Release();
        return;
    }
    task->isQueued = true;
    uint64_t rank = ((uint64_t(task->priority) + 1) << priorityShift) - submittedCount_;
    queue_.push_back({rank, task});
    std::push_heap(queue_.begin(), queue_.end());
    lock.unlock();
    work_.notify_one();
}

bool AsyncLoader::RemoveTask(AsyncData *task) {
    Lock lock(mutex_);
    if (task->isQueued) {
        Unqueue(*task);
        EndWaits(*task, false);
        return true;
    }
    if (!IsRunning(task)) return false;
    WaitForEnd(*task, lock);
    return true;
}

void AsyncLoader::Unqueue(AsyncData &task) {
    std::erase_if(queue_, [&](const QueuedTask &queued) { return queued.task == &task; });
    std::make_heap(queue_.begin(), queue_.end());
    task.isQueued = false;
}

void AsyncLoader::RemoveTasksFor(const void *object) {
    std::vector<AsyncData *> ownerless;
    {
        Lock lock(mutex_);
        size_t removed = std::erase_if(queue_, [&](const QueuedTask &queued) {
            AsyncData &task = *queued.task;
            if (!task.IsFor(object)) return false;
            task.isQueued = false;
            EndWaits(task, false);
            if (task.autoRelease) ownerless.push_back(&task);
            return true;
        });
        if (removed > 0) std::make_heap(queue_.begin(), queue_.end());
        for (;;) {
            auto running = std::ranges::find_if(running_, [&](AsyncData *task) { return task->IsFor(object); });
            if (running == running_.end()) break;
            (*running)->cancelled = true;
            if (IsLoaderThread()) break;
            WaitForEnd(**running, lock);
        }
        DetachAll(object);
    }
    for (AsyncData *task : ownerless) task->Release();
}

size_t AsyncLoader::GetTaskCount() const {
    Lock lock(mutex_);
    return queue_.size();
}

bool AsyncLoader::IsQueued(const AsyncData *task) const {
    Lock lock(mutex_);
    return task->isQueued;
}

bool AsyncLoader::IsRunning(const AsyncData *task) const { return std::ranges::count(running_, task) > 0; }

std::vector<common::SharedString> AsyncLoader::GetQueuedNames(size_t count) const {
    Lock lock(mutex_);
    std::vector<QueuedTask> first(std::min(count, queue_.size()));
    std::partial_sort_copy(queue_.begin(), queue_.end(), first.begin(), first.end(),
                           [](const QueuedTask &a, const QueuedTask &b) { return b < a; });
    std::vector<common::SharedString> names;
    for (const QueuedTask &queued : first) names.push_back(queued.task->GetName());
    return names;
}

// Waiting.

template <class Done>
void AsyncLoader::WaitUntil(Lock &lock, Done done, int milliseconds) {
    ++waitingCount_;
    if (isPausing_) work_.notify_one();
    if (milliseconds < 0)
        changed_.wait(lock, done);
    else
        changed_.wait_for(lock, std::chrono::milliseconds(milliseconds), done);
    --waitingCount_;
}

// Returns whether the task has run. The loader thread does not wait, because it runs the task itself.
bool AsyncLoader::WaitForEnd(const AsyncData &task, Lock &lock) {
    if (IsLoaderThread()) return true;
    if (threadId_ == 0) return false;
    TaskWait wait{&task};
    taskWaits_.push_back(&wait);
    WaitUntil(lock, [&] { return wait.hasRun.has_value(); });
    return *wait.hasRun;
}

// Only compares the task's address, because its owner may already have deleted it.
void AsyncLoader::EndWaits(const AsyncData &task, bool hasRun) {
    std::erase_if(taskWaits_, [&](TaskWait *wait) {
        if (wait->task != &task) return false;
        wait->hasRun = hasRun;
        return true;
    });
    // Do not wake the threads that only wait for other tasks.
    if (size_t(waitingCount_) > taskWaits_.size()) changed_.notify_all();
}

void AsyncLoader::WaitTask(AsyncData *task) {
    const common::SharedString name = task->GetName();
    auto isHere = [&] { return task->isQueued || IsRunning(task); };
    Lock lock(mutex_);
    const bool wasHere = isHere();
    task->isWaitedFor = true;
    lock.unlock();
    LogPrint(-10, wasHere ? "Wait Async Task [%s]" : "Wait Async Task Fail [%s]", name.c_str());
    if (!wasHere) return;

    lock.lock();
    if (IsLoaderThread() && task->isQueued) {
        Unqueue(*task);
        Run(*task, lock);
    } else if (isHere() && !WaitForEnd(*task, lock)) {
        lock.unlock();
        common::LogError("Wait Async Task Error [%s]", name.c_str());
    }
}

// Waits actively for a moment, because a short load ends before this thread could fall asleep and wake up again. The
// thread also keeps its processor, which it might get back some frames later on a busy machine.
static bool SpinUntilSettled(const SharedObject &resource) {
    constexpr std::chrono::microseconds timeout{20};
    const auto end = std::chrono::steady_clock::now() + timeout;
    while (!resource.IsSettled())
        if (std::chrono::steady_clock::now() >= end) return false;
    return true;
}

void AsyncLoader::WaitResTask(SharedObject *resource) {
    const char *name = resource->GetName().c_str();
    const double start = sys::GetTimeMs();
    LogPrint(-10, "Wait Res Task [%s]", name);
    bool isLeftToMe = false;
    if (!SpinUntilSettled(*resource)) {
        Lock lock(mutex_);
        ResWait wait{resource, sys::CurrentThreadId()};
        resWaits_.push_back(&wait);
        WaitUntil(lock, [&] {
            switch (resource->GetLoadState()) {
            case LoadState::New:
                return isLeftToMe = IsLoaderThread() || !IsNextToLoad(*resource);
            case LoadState::Loading:
                return IsDeadlock(wait);
            default:
                return true;
            }
        });
        std::erase(resWaits_, &wait);
    }
    // If another thread has started to load it by now, this waits for that thread.
    if (isLeftToMe) resource->EnsureLoaded();
    LogPrint(-10, "Wait Done [%s]", name);
    const common::CommonSettings *settings = g_interfaces.commonSettings;
    const double waited = sys::GetTimeMs() - start;
    if (!IsLoaderThread() && settings && settings->gameThreadId != 0 && waited > settings->blockingThresholdMs)
        LogPrint(common::LogLevel::Info, "[GameThreadBlocking] WaitResTask %s %0.2f ms", name, waited);
}

// Whether the loader thread is working on the resource, or takes it next. Otherwise it is better to load the resource
// on this thread.
bool AsyncLoader::IsNextToLoad(const SharedObject &resource) const {
    auto isForIt = [&](const AsyncData *task) { return task->IsFor(&resource); };
    if (threadId_ == 0) return false;
    if (!running_.empty()) return std::ranges::any_of(running_, isForIt);
    return !queue_.empty() && isForIt(queue_.front().task);
}

// Detects a deadlock: files that need each other, and are loaded by different threads. The last thread that begins to
// wait finds it.
bool AsyncLoader::IsDeadlock(const ResWait &wait) const {
    const SharedObject *resource = wait.resource;
    for (size_t i = 0; i < resWaits_.size(); ++i) {
        uint32_t loadingThread = resource->GetLoadingThread();
        if (loadingThread == wait.threadId) return true;
        auto next = std::ranges::find(resWaits_, loadingThread, &ResWait::threadId);
        if (next == resWaits_.end() || (*next)->resource->IsSettled()) return false;
        resource = (*next)->resource;
    }
    return false;
}

void AsyncLoader::WaitIdle(int milliseconds) {
    Lock lock(mutex_);
    WaitUntil(
        lock, [this, ended = endedCount_] { return running_.empty() || endedCount_ != ended; }, milliseconds);
}

void AsyncLoader::OnResSettled() {
    {
        Lock lock(mutex_);
        if (waitingCount_ == 0) return;
    }
    changed_.notify_all();
}

void AsyncLoader::LoadAndWait(SharedObject &resource) {
    ResTask *task = ResTask::ForResource(*this, resource, AsyncPriority::High);
    task->autoRelease = true;
    TaskTimer timer(listener_, *task, false);
    task->StartLoad();
    WaitResTask(&resource);
}

} // namespace kivo::game
