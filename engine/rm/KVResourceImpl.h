#pragma once

#include "engine/rm/ResourceTypes.h"

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <optional>

namespace kivo::rm {

class IUpdateCommand;
class KVMemoryImpl;
class KVResourceImpl;

// Reads the contents back; given to KVResource::Readback.
class IReadback {
public:
    virtual ~IReadback() = default;
    virtual void Read(KVResourceImpl &resource) = 0;
};

// One copy of a device resource: the base of the back ends' buffers, textures and surfaces. A draw commits it for the
// frame that is being recorded; once the next frame has begun, writers wait until that one is done. Any thread may
// write.
//
// The Do... operations are the back end's. They run under the lock of this object.
class KVResourceImpl {
public:
    KVResourceImpl();
    virtual ~KVResourceImpl();
    KVResourceImpl(const KVResourceImpl &) = delete;
    KVResourceImpl &operator=(const KVResourceImpl &) = delete;

    virtual ResourceType GetType() const = 0;
    virtual uint32_t GetSize() const = 0; // bytes of device memory
    // A surface that the device itself owns: never released or deleted with a resource.
    virtual bool IsSystemProvided() const { return false; }

    ResourceUsage GetUsage() const { return usage_; }
    ResourceState GetState() const { return StateOf(word_.load(std::memory_order_acquire)); }
    // Hot: one load.
    bool IsCommittedIn(uint32_t frame) const {
        return word_.load(std::memory_order_acquire) == Word(ResourceState::Committed, frame);
    }

    // False, and unchanged, when it was called before.
    bool Initialize(ResourceUsage usage, const ResourceDesc &desc);
    // For an object that its maker has made ready without Initialize.
    void SetReady(ResourceUsage usage);
    void Commit();
    // All frames up to this one are done. True when that makes it ready again, false when a later one has committed it.
    bool ApplyCommit(uint32_t frame);
    // Ready again whatever the frame, when the device goes.
    void EndCommit();
    // Frees the device object; only a ready one can. Look at the state afterwards.
    void Release();

    // Null when it cannot be written. Otherwise this object stays locked for other threads until Unlock.
    void *Lock(LockRange range, bool discard);
    // With a memory copy: the command that carries what was written there.
    std::shared_ptr<IUpdateCommand> Unlock();
    // Takes the command's bytes over into the memory copy, and gives the command that sends them on from there.
    std::shared_ptr<IUpdateCommand> Merge(const std::shared_ptr<IUpdateCommand> &command);
    void Update(IUpdateCommand &command, bool discard);
    void Readback(IReadback &reader);

    // The copy of the contents in ordinary memory that a back end may ask for; null when there is none.
    KVMemoryImpl *GetMemory() const { return memory_.get(); }
    void SetMemory(std::unique_ptr<KVMemoryImpl> memory);
    // Whether a write travels behind the draws, as a render command with its own data. It then waits for nothing, and
    // the resource needs no further copies. All others wait until earlier frames are done and the render thread has run
    // the draws of this one.
    virtual bool IsWriteRecorded() const { return false; }

protected:
    virtual bool DoInitialize(ResourceUsage usage, const ResourceDesc &desc) = 0;
    virtual void DoCommit() {}
    virtual void DoApplyCommit() {}
    virtual void DoRelease() = 0;
    // Maps the range for writing; the pointer addresses its first byte.
    virtual void *DoLockWrite(LockRange, bool /*discard*/) { return nullptr; }
    virtual void DoUnlock() {}

    // The last frame that drew from here.
    uint32_t GetCommitFrame() const { return uint32_t(word_.load(std::memory_order_relaxed)); }

private:
    // State and the frame of the last commit in one word, so that a draw finds out with one load that there is nothing
    // to do. Written under mutex_ only.
    static constexpr uint64_t Word(ResourceState state, uint32_t frame) { return uint64_t(state) << 32 | frame; }
    static constexpr ResourceState StateOf(uint64_t word) { return ResourceState(word >> 32); }
    void SetState(ResourceState state) { word_.store(Word(state, GetCommitFrame()), std::memory_order_release); }

    bool IsCommitEndedBy(uint32_t frame) const { return int32_t(frame - GetCommitFrame()) >= 0; } // the numbers wrap

    // Somebody works on this object, which is locked for all others until then.
    class Work {
    public:
        Work() = default; // refused
        Work(KVResourceImpl &impl, ResourceState state, std::unique_lock<std::mutex> lock);
        Work(Work &&other) noexcept = default;
        ~Work() {
            if (lock_) impl_->SetState(before_);
        }
        explicit operator bool() const { return bool(lock_); }

    private:
        KVResourceImpl *impl_ = nullptr;
        ResourceState before_ = ResourceState::Unknown;
        std::unique_lock<std::mutex> lock_;
    };
    // Waits until this object may be touched.
    Work Begin(ResourceState state, const char *verb);
    bool FinishCommit();
    void Refuse(const char *verb) const;

    std::atomic<uint64_t> word_ = 0;
    ResourceUsage usage_ = ResourceUsage::Default;
    uint32_t countedSize_ = 0; // what it added to the memory counters
    std::mutex mutex_;
    std::optional<Work> locked_;   // between Lock and Unlock
    std::condition_variable done_; // the committed frame is
    std::unique_ptr<KVMemoryImpl> memory_;
};

// The resource as an interface of its type, such as TextureImpl; null when it has another type.
template <class Impl>
Impl *As(KVResourceImpl &resource) {
    return resource.GetType() == Impl::kType ? static_cast<Impl *>(&resource) : nullptr;
}

} // namespace kivo::rm
