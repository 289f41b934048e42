#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/loading/AsyncData.h"
#include "engine/loading/ResType.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace kivo::game {

// Creates and caches the resources of one type.
class IResFactory {
public:
    // Returns the resource with this name, from the cache or a new one. The caller owns a reference. A new resource is
    // only loaded immediately if `loadNow` is set. Null if it cannot be created. Called on the main thread and the
    // loader thread.
    virtual SharedObject *Create(const char *name, bool loadNow) = 0;

protected:
    ~IResFactory() = default;
};

// Receives the duration of each loader task.
class IAsyncTaskListener {
public:
    // Called on the loader thread. For a synchronous request, called on the thread that has waited for it.
    virtual void OnTaskDone(const char *name, double milliseconds, bool asynchronous) = 0;

protected:
    ~IAsyncTaskListener() = default;
};

// The loader thread, and the access to all resources by file name. Published as "IAsyncLoader_1.2". Thread-safe.
// Waiting for a resource cannot block forever: if no other thread is going to load it, the waiting thread loads it.
class IAsyncLoader {
public:
    static IAsyncLoader *&ServiceSlot() { return common::g_interfaces.asyncLoader; }

    virtual ~IAsyncLoader() = default;

    virtual void Submit(common::AsyncData *task) = 0;
    // Removes a task from the queue, or waits until it has ended. Returns false if it was neither queued nor running.
    // Does not release the task.
    virtual bool RemoveTask(common::AsyncData *task) = 0;
    // The same for all tasks that belong to the object. Running tasks are marked as cancelled.
    virtual void RemoveTasksFor(const void *object) = 0;
    virtual void WaitTask(common::AsyncData *task) = 0;
    // Waits until the resource is loaded or has failed.
    virtual void WaitResTask(SharedObject *resource) = 0;
    // Waits until the running task has ended. A negative time means no limit.
    virtual void WaitIdle(int milliseconds) = 0;
    // Call when any thread has loaded a resource or has failed to do so. Wakes the threads that wait for it.
    virtual void OnResSettled() = 0;

    virtual size_t GetTaskCount() const = 0; // in the queue
    virtual bool IsQueued(const common::AsyncData *task) const = 0;
    // Returns at most `count` names, in the order in which the tasks will run.
    virtual std::vector<common::SharedString> GetQueuedNames(size_t count) const = 0;
    // Sets the only listener, or removes it if `listener` is null. The listener must exist until the process ends.
    virtual void SetTaskListener(IAsyncTaskListener *listener) = 0;

    virtual ResType GetResType(const char *path) const = 0;
    virtual void RegisterFactory(ResType type, IResFactory *factory) = 0;
    // Returns the resource, or null. The caller owns a reference. With a priority, this also creates a task, which
    // loads the resource when the caller starts it. The caller has to release the task. Without a priority, the
    // resource has been loaded or has failed when this returns. Recorded and replayed.
    virtual SharedObject *LoadRes(const char *path, ResType type, common::AsyncPriority priority,
                                  common::AsyncData **task) = 0;
    // Loads the resource on the current thread.
    virtual SharedObject *LoadImmediate(const char *path, ResType type) = 0;
    // Like LoadRes, but ignored by recordings.
    virtual SharedObject *LoadByType(const char *path, ResType type, common::AsyncPriority priority,
                                     common::AsyncData **task, bool immediate) = 0;
    // Creates a task that looks up its resource when it runs, and keeps it until the task is released.
    virtual common::AsyncData *CreateResTask(const char *name) = 0;

    // If this is off, managers create a new resource for every request.
    virtual void SetResObjectCache(bool on) = 0;
    virtual bool GetResObjectCache() const = 0;
    // Whether the loader thread may create resources on the graphics device.
    virtual void SetThreadedGPURes(bool on) = 0;
    virtual bool IsThreadedGPURes() const = 0;

    virtual uint32_t GetThreadId() const = 0;
    // True while the loader is paused, so that the main thread can finish its work on the device.
    virtual bool IsPausing() const = 0;
    virtual void Resume() = 0;
};

} // namespace kivo::game
