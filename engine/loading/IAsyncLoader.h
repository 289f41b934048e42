#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/loading/AsyncData.h"
#include "engine/loading/ResType.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace kivo::game {

// Caches the resources of one type.
class IResFactory {
public:
    // The resource of that name, from the cache or new, with a reference for the caller. A new one is loaded at once
    // only when `loadNow` says so. Null when there can be none. The main thread and the loader thread call.
    virtual SharedObject *Create(const char *name, bool loadNow) = 0;

protected:
    ~IResFactory() = default;
};

// Hears how long the loader's tasks take.
class IAsyncTaskListener {
public:
    // On the loader thread, or on the thread that waited for a synchronous request.
    virtual void OnTaskDone(const char *name, double milliseconds, bool asynchronous) = 0;

protected:
    ~IAsyncTaskListener() = default;
};

// The one loader thread and the way to every resource by file name. Published as "IAsyncLoader_1.2".
// Any thread may call; none ever waits for good: what nobody else is going to load, the waiting thread loads itself.
class IAsyncLoader {
public:
    static IAsyncLoader *&ServiceSlot() { return common::g_interfaces.asyncLoader; }

    virtual ~IAsyncLoader() = default;

    virtual void Submit(common::AsyncData *task) = 0;
    // True when the task was queued or running; returns when it no longer is. Does not release the task.
    virtual bool RemoveTask(common::AsyncData *task) = 0;
    // The same for all tasks that belong to the object. A running one is told that it is cancelled.
    virtual void RemoveTasksFor(const void *object) = 0;
    virtual void WaitTask(common::AsyncData *task) = 0;
    // Until the resource has been loaded or has failed.
    virtual void WaitResTask(SharedObject *resource) = 0;
    // Until the running task has ended. A negative time waits without limit.
    virtual void WaitIdle(int milliseconds) = 0;
    // Some thread has loaded a resource, or failed to. Wakes those who wait for it.
    virtual void OnResSettled() = 0;

    virtual size_t GetTaskCount() const = 0; // in the queue
    virtual bool IsQueued(const common::AsyncData *task) const = 0;
    // At most `count`, in the order in which they will run.
    virtual std::vector<common::SharedString> GetQueuedNames(size_t count) const = 0;
    // One at most, borrowed for good; null ends it.
    virtual void SetTaskListener(IAsyncTaskListener *listener) = 0;

    virtual ResType GetResType(const char *path) const = 0;
    virtual void RegisterFactory(ResType type, IResFactory *factory) = 0;
    // The resource with a reference for the caller, or null. With a priority comes a task, which loads the resource
    // once the caller starts it and which the caller releases; without one the resource has been loaded when this
    // returns, or has failed. Recorded and replayed.
    virtual SharedObject *LoadRes(const char *path, ResType type, common::AsyncPriority priority,
                                  common::AsyncData **task) = 0;
    // Loads on the calling thread.
    virtual SharedObject *LoadImmediate(const char *path, ResType type) = 0;
    // LoadRes that no recording sees.
    virtual SharedObject *LoadByType(const char *path, ResType type, common::AsyncPriority priority,
                                     common::AsyncData **task, bool immediate) = 0;
    // Finds its resource only when it runs, and holds it until the task is released.
    virtual common::AsyncData *CreateResTask(const char *name) = 0;

    // Off: managers make a fresh resource for every request.
    virtual void SetResObjectCache(bool on) = 0;
    virtual bool GetResObjectCache() const = 0;
    // Whether the loader thread may create what lives on the device.
    virtual void SetThreadedGPURes(bool on) = 0;
    virtual bool IsThreadedGPURes() const = 0;

    virtual uint32_t GetThreadId() const = 0;
    // True while the loader stands still so that the main thread can finish what touches the device.
    virtual bool IsPausing() const = 0;
    virtual void Resume() = 0;
};

} // namespace kivo::game
