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

// One copy of a resource: owns the back end's object, and leaves it to the manager when it cannot go at once.
class ResourceShadow {
public:
    explicit ResourceShadow(std::unique_ptr<KVResourceImpl> impl) : impl_(impl.release()) {}
    // For an object that the device owns and keeps.
    explicit ResourceShadow(KVResourceImpl &systemProvided);
    ResourceShadow(ResourceShadow &&other) noexcept
        : serial(other.serial), impl_(other.impl_), isOwner_(std::exchange(other.isOwner_, false)) {}
    ~ResourceShadow();

    KVResourceImpl &GetImpl() const { return *impl_; }

    uint32_t serial = 0; // the last recorded write that this copy has received

private:
    KVResourceImpl *impl_;
    bool isOwner_ = true;
};

// A buffer, texture or surface as the engine holds it. Behind it stand one or more copies on the device; writes go
// round them, so that the CPU fills one while the GPU or the render thread still reads another. Any thread may use it.
//
// Between a successful Lock and its Unlock the resource belongs to the calling thread; drawing it there is an error.
class KVResource {
public:
    ~KVResource();
    KVResource(const KVResource &) = delete;
    KVResource &operator=(const KVResource &) = delete;

    // The copy that draws use now; the typed forms answer null for a resource of another type.
    KVResourceImpl &GetImpl() const { return shadows_[current_.load(std::memory_order_acquire)].GetImpl(); }
    VertexBufferImpl *GetVertexBufferImpl() const;
    IndexBufferImpl *GetIndexBufferImpl() const;
    TextureImpl *GetTextureImpl() const;
    RenderSurfaceImpl *GetRenderSurfaceImpl() const;

    ResourceType GetType() const { return GetImpl().GetType(); }
    ResourceState GetState() const { return GetImpl().GetState(); }
    ResourceUsage GetUsage() const { return GetImpl().GetUsage(); }
    uint32_t GetShadowCount() const { return uint32_t(shadows_.size()); }

    // Ties the current copy, and those of the resources this one is a view of, to the frame that is being recorded, and
    // answers it. Hot: takes no lock when this frame has used it already.
    KVResourceImpl &Commit();

    // Goes to the next copy. Refused for a view of another resource.
    void Update(const std::shared_ptr<IUpdateCommand> &command, WriteOptions options = {});
    // Null when it cannot be written; then there is nothing to unlock.
    void *Lock(LockRange range, WriteOptions options = {});
    void Unlock();
    void Readback(IReadback &reader);

private:
    friend class ResourceManager;

    struct PendingUpdate {
        std::shared_ptr<IUpdateCommand> command;
        bool discard;
    };
    // Keeps the resource for the thread that fills it.
    struct OpenLock {
        std::unique_lock<std::mutex> owner;
        KVResourceImpl *impl; // null: the lock went to memory_
        WriteOptions options;
    };

    // At least one shadow, and all of them made.
    KVResource(std::vector<ResourceShadow> shadows, uint32_t historyLimit = 0,
               std::unique_ptr<KVMemoryImpl> memory = nullptr,
               std::vector<std::shared_ptr<KVResource>> dependencies = {});

    KVResourceImpl &CommitSlowly();
    std::unique_lock<std::mutex> Own();
    void GoToNextShadow() { current_.store((current_ + 1) % GetShadowCount(), std::memory_order_release); }
    void LeaveCommittedShadow();
    void Write(const std::shared_ptr<IUpdateCommand> &command, WriteOptions options);
    void CatchUp(ResourceShadow &shadow);
    void ForgetSeenUpdates();

    const std::vector<std::shared_ptr<KVResource>> dependencies_; // what this resource is a view of
    const std::unique_ptr<KVMemoryImpl> memory_;                  // guarded by mutex_, like what follows it
    std::vector<ResourceShadow> shadows_;
    std::atomic<uint32_t> current_ = 0;

    std::mutex mutex_;
    std::atomic<std::thread::id> lockedBy_{};
    std::optional<OpenLock> lock_;
    std::deque<PendingUpdate> pending_; // the recorded writes that some shadow still lacks
    uint32_t serial_ = 0;               // of the last of them
    const uint32_t historyLimit_;       // with more of them than this, all shadows catch up at once
};

} // namespace kivo::rm
