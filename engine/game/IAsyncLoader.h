#pragma once

#include "engine/common/AsyncData.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace kivo::game {

// The numbers are the scripts' and the record files'. 0: found by the file's extension.
enum class ResType : uint32_t {
    Unknown = 0,
    Material = 18,
    MaterialGroup = 19,
    TextureGroup = 20,
    Scene = 32,
    Mesh = 33,
    SkeletalAnim = 34,
    Sfx = 35,
    Compound = 37,
    Sound = 64,
    SoundEvent = 65,
};

// Caches the resources of one type.
class IResFactory {
public:
    // The cached resource of that name, made and not yet loaded when it is new; null when there can be none.
    virtual SharedObject *GetResource(const char *name, int reserved) = 0;

protected:
    ~IResFactory() = default;
};

// The one loader thread and the way to every resource by file name. Published as "IAsyncLoader_1.2".
// Any thread may submit; requests and waits belong to the main thread.
class IAsyncLoader {
public:
    virtual ~IAsyncLoader() = default;

    virtual void Submit(common::AsyncData *task) = 0;
    // True when the task was queued or running. Waits for a running one. Does not release the task.
    virtual bool RemoveTask(common::AsyncData *task) = 0;
    virtual void RemoveTasksFor(const void *object) = 0;
    virtual void WaitTask(common::AsyncData *task) = 0;
    // Until the resource has been loaded or has failed.
    virtual void WaitResTask(SharedObject *resource) = 0;
    // A negative time waits without limit.
    virtual void WaitIdle(int milliseconds) = 0;

    virtual size_t GetTaskCount() const = 0;
    virtual bool IsQueued(const common::AsyncData *task) const = 0;
    // At most `count`, in the order in which they will run.
    virtual std::vector<common::SharedString> GetQueuedNames(size_t count) const = 0;

    virtual ResType GetResType(const char *path) const = 0;
    virtual void RegisterFactory(ResType type, IResFactory *factory) = 0;
    // With a priority the load begins at the task's StartLoad and the caller releases the task; without one the
    // resource comes back loaded. Recorded and replayed.
    virtual SharedObject *LoadRes(const char *path, ResType type, common::AsyncPriority priority,
                                  common::AsyncData **task) = 0;
    // Loads on the calling thread.
    virtual SharedObject *LoadImmediate(const char *path, ResType type) = 0;
    // LoadRes that no recording sees.
    virtual SharedObject *LoadByType(const char *path, ResType type, common::AsyncPriority priority,
                                     common::AsyncData **task, bool immediate) = 0;
    // Finds its resource only when it runs.
    virtual common::AsyncData *CreateResTask(const char *name) = 0;

    virtual void SetResObjectCache(bool on) = 0;
    virtual bool GetResObjectCache() const = 0;
    virtual void SetThreadedGPURes(bool on) = 0;
    virtual bool IsThreadedGPURes() const = 0;

    virtual uint32_t GetThreadId() const = 0;
    // True while the loader stands still so that the main thread can finish what touches the device.
    virtual bool IsPausing() const = 0;
    virtual void Resume() = 0;
};

} // namespace kivo::game
