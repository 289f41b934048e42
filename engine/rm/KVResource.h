#pragma once

#include "engine/rm/KVResourceImpl.h"

#include <deque>
#include <optional>
#include <thread>
#include <vector>

namespace kivo::rm {

class IndexBufferImpl;
class RenderSurfaceImpl;
class TextureImpl;
class VertexBufferImpl;

// One copy of a resource: owns the back end's object and hands it to the manager when it cannot go at once.
class ResourceShadow {
public:
    explicit ResourceShadow(std::unique_ptr<KVResourceImpl> impl) : impl_(impl.release()) {}
    // For an object that the device owns.
    explicit ResourceShadow(KVResourceImpl &systemProvided) : impl_(&systemProvided) {}
    ResourceShadow(ResourceShadow &&other) noexcept;
    ~ResourceShadow();

    KVResourceImpl *GetImpl() const { return impl_; } // null when the creation failed
    ResourceState GetState() const { return impl_ ? impl_->GetState() : ResourceState::Unknown; }

    uint32_t serial = 0; // the last recorded write that this copy has received

private:
    KVResourceImpl *impl_;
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

    // The copy that draws use now; null when there is none or it has another type.
    KVResourceImpl *GetImpl() const { return shadows_[current_.load(std::memory_order_acquire)].GetImpl(); }
    VertexBufferImpl *GetVertexBufferImpl() const;
    IndexBufferImpl *GetIndexBufferImpl() const;
    TextureImpl *GetTextureImpl() const;
    RenderSurfaceImpl *GetRenderSurfaceImpl() const;

    ResourceType GetType() const;
    ResourceState GetState() const;
    ResourceUsage GetUsage() const;
    uint32_t GetShadowCount() const { return uint32_t(shadows_.size()); }

    // Ties the current copy, and those of the resources this one is a view of, to the frame that is being recorded, and
    // answers it. Hot: takes no lock when this frame has used it already.
    KVResourceImpl *Commit();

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
    struct OpenLock {
        KVResourceImpl *impl = nullptr; // null: the lock went to memory_
        WriteOptions options;
    };

    KVResource(std::vector<ResourceShadow> shadows, uint32_t historyLimit, std::unique_ptr<KVMemoryImpl> memory,
               std::vector<std::shared_ptr<KVResource>> dependencies);

    KVResourceImpl *CommitSlowly();
    std::unique_lock<std::mutex> Own();
    void GoToNextShadow();
    void LeaveDrawnShadow();
    void Write(const std::shared_ptr<IUpdateCommand> &command, WriteOptions options);
    void CatchUp(ResourceShadow &shadow);
    void ForgetSeenUpdates();

    std::vector<ResourceShadow> shadows_; // at least one; fixed from the start
    const std::vector<std::shared_ptr<KVResource>> dependencies_;
    std::atomic<uint32_t> current_ = 0;
    std::atomic<std::thread::id> lockedBy_{};

    std::mutex mutex_;                  // guards what follows
    std::deque<PendingUpdate> pending_; // the recorded writes that some copy still lacks
    uint32_t serial_ = 0;               // of the last of them
    const uint32_t historyLimit_;       // more of them than this, and all copies catch up at once
    std::unique_ptr<KVMemoryImpl> memory_;
    std::optional<OpenLock> lock_;
};

} // namespace kivo::rm
