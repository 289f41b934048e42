#pragma once

#include "engine/rm/KVResourceImpl.h"

#include <deque>
#include <optional>
#include <thread>
#include <utility>
#include <vector>

namespace kivo::rm {

class IndexBufferImpl;
class RenderSurfaceImpl;
class TextureImpl;
class VertexBufferImpl;

// One copy of a resource. Owns the back end's object. If it cannot be released immediately, passes it to the resource
// manager.
class ResourceShadow {
public:
    explicit ResourceShadow(std::unique_ptr<KVResourceImpl> impl) : impl_(impl.release()) {}
    // For an object that the device owns.
    explicit ResourceShadow(KVResourceImpl &systemProvided);
    ResourceShadow(ResourceShadow &&other) noexcept
        : serial(other.serial), impl_(other.impl_), isOwner_(std::exchange(other.isOwner_, false)) {}
    ~ResourceShadow();

    KVResourceImpl &GetImpl() const { return *impl_; }

    uint32_t serial = 0; // number of the last recorded write that this copy has received

private:
    KVResourceImpl *impl_;
    bool isOwner_ = true;
};

// A buffer, texture, or surface. It has one or more copies on the device, and writes use them in turn. So the CPU can
// fill one copy while the GPU or the render thread still reads another one. Thread-safe.
//
// Between a successful Lock and its Unlock, only the calling thread can use the resource, and it must not draw it.
class KVResource {
public:
    ~KVResource();
    KVResource(const KVResource &) = delete;
    KVResource &operator=(const KVResource &) = delete;

    // Returns the copy that draws currently use. The functions for a certain type return null if the resource has
    // another type.
    KVResourceImpl &GetImpl() const { return shadows_[current_.load(std::memory_order_acquire)].GetImpl(); }
    VertexBufferImpl *GetVertexBufferImpl() const;
    IndexBufferImpl *GetIndexBufferImpl() const;
    TextureImpl *GetTextureImpl() const;
    RenderSurfaceImpl *GetRenderSurfaceImpl() const;

    ResourceType GetType() const { return GetImpl().GetType(); }
    ResourceState GetState() const { return GetImpl().GetState(); }
    ResourceUsage GetUsage() const { return GetImpl().GetUsage(); }
    uint32_t GetShadowCount() const { return uint32_t(shadows_.size()); }

    // Commits the current copy to the frame that is being recorded, and returns it. Also commits the resources that
    // this one is a view of. Hot path: if the copy was already used in this frame, there is no lock.
    KVResourceImpl &Commit();

    // Writes to the next copy. Not supported for views of other resources.
    void Update(const std::shared_ptr<IUpdateCommand> &command, WriteOptions options = {});
    // Returns null if the resource cannot be written. Do not call Unlock then.
    void *Lock(LockRange range, WriteOptions options = {});
    void Unlock();
    void Readback(IReadback &reader);

private:
    friend class ResourceManager;

    struct PendingUpdate {
        std::shared_ptr<IUpdateCommand> command;
        bool discard;
    };
    // Gives one thread exclusive access until Unlock.
    struct OpenLock {
        std::unique_lock<std::mutex> owner;
        KVResourceImpl *impl; // null if memory_ was locked instead
        WriteOptions options;
    };

    // `shadows` must not be empty or contain null.
    KVResource(std::vector<ResourceShadow> shadows, uint32_t historyLimit = 0,
               std::unique_ptr<KVMemoryImpl> memory = nullptr,
               std::vector<std::shared_ptr<KVResource>> dependencies = {});

    KVResourceImpl &CommitSlowPath();
    std::unique_lock<std::mutex> Own();
    void GoToNextShadow() { current_.store((current_ + 1) % GetShadowCount(), std::memory_order_release); }
    void LeaveCommittedShadow();
    void Write(const std::shared_ptr<IUpdateCommand> &command, WriteOptions options);
    void ApplyPendingUpdates(ResourceShadow &shadow);
    void DropAppliedUpdates();

    const std::vector<std::shared_ptr<KVResource>> dependencies_; // the resources that this one is a view of
    const std::unique_ptr<KVMemoryImpl> memory_;                  // guarded by mutex_, like the members below
    std::vector<ResourceShadow> shadows_;
    std::atomic<uint32_t> current_ = 0;

    std::mutex mutex_;
    std::atomic<std::thread::id> lockedBy_{};
    std::optional<OpenLock> lock_;
    std::deque<PendingUpdate> pending_; // recorded writes that at least one shadow has not received yet
    uint32_t serial_ = 0;               // number of the last recorded write
    const uint32_t historyLimit_;       // if there are more pending writes, all shadows are updated at once
};

} // namespace kivo::rm
