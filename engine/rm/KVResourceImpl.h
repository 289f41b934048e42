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

// Reads data back from a resource. Used by KVResource::Readback.
class IReadback {
public:
    virtual ~IReadback() = default;
    virtual void Read(KVResourceImpl &resource) = 0;
};

// One copy of a device resource. Base class of the back ends' buffers, textures, and surfaces. A draw commits it to the
// frame that is being recorded. After the next frame has begun, writers wait until the committed frame is finished. Can
// be written on any thread.
//
// Back ends implement the Do... functions. They are called with this object locked.
class KVResourceImpl {
public:
    KVResourceImpl();
    virtual ~KVResourceImpl();
    KVResourceImpl(const KVResourceImpl &) = delete;
    KVResourceImpl &operator=(const KVResourceImpl &) = delete;

    virtual ResourceType GetType() const = 0;
    virtual uint32_t GetSize() const = 0; // device memory, in bytes
    // Returns whether this is a surface that the device itself owns. Such a surface is never released or deleted.
    virtual bool IsSystemProvided() const { return false; }

    ResourceUsage GetUsage() const { return usage_; }
    ResourceState GetState() const { return StateOf(word_.load(std::memory_order_acquire)); }
    // Hot path: costs one load.
    bool IsCommittedIn(uint32_t frame) const {
        return word_.load(std::memory_order_acquire) == Word(ResourceState::Committed, frame);
    }

    // Call once. If it is called again, returns false and changes nothing.
    bool Initialize(ResourceUsage usage, const ResourceDesc &desc);
    // Call for an object that is ready for use without Initialize.
    void SetReady(ResourceUsage usage);
    void Commit();
    // Call when all frames up to `frame` are finished. Returns true if the object is ready again, and false if a later
    // frame has committed it.
    bool ApplyCommit(uint32_t frame);
    // Makes the object ready again, whatever its frame. Called when the device is about to be destroyed.
    void EndCommit();
    // Releases the device object if the state is Ready; check the state afterwards.
    void Release();

    // Returns null if the object cannot be written. Otherwise other threads cannot use it until Unlock.
    void *Lock(LockRange range, bool discard);
    // If there is a memory copy, returns the command that writes the changes to the device.
    std::shared_ptr<IUpdateCommand> Unlock();
    // Applies the command to the memory copy, and returns a command that writes the same data from there.
    std::shared_ptr<IUpdateCommand> Merge(const std::shared_ptr<IUpdateCommand> &command);
    void Update(IUpdateCommand &command, bool discard);
    void Readback(IReadback &reader);

    // An optional copy of the contents in main memory, for back ends that need it. Null if there is none.
    KVMemoryImpl *GetMemory() const { return memory_.get(); }
    void SetMemory(std::unique_ptr<KVMemoryImpl> memory);
    // Returns whether writes are render commands with their own data, which run after earlier draws. Such writes never
    // wait, and the resource needs only one copy. All other writes wait until earlier frames are finished and the
    // render thread has run the draws of this frame.
    virtual bool IsWriteRecorded() const { return false; }

protected:
    virtual bool DoInitialize(ResourceUsage usage, const ResourceDesc &desc) = 0;
    virtual void DoCommit() {}
    virtual void DoApplyCommit() {}
    virtual void DoRelease() = 0;
    // Maps the range for writing, and returns the address of its first byte.
    virtual void *DoLockWrite(LockRange, bool /*discard*/) { return nullptr; }
    virtual void DoUnlock() {}

    // Returns the number of the last frame that used this object.
    uint32_t GetCommitFrame() const { return uint32_t(word_.load(std::memory_order_relaxed)); }

private:
    // The state and the frame of the last commit, in one word. So a draw needs only one load to see that it has nothing
    // to do. Only written with mutex_ locked.
    static constexpr uint64_t Word(ResourceState state, uint32_t frame) { return uint64_t(state) << 32 | frame; }
    static constexpr ResourceState StateOf(uint64_t word) { return ResourceState(word >> 32); }
    void SetState(ResourceState state) { word_.store(Word(state, GetCommitFrame()), std::memory_order_release); }

    // Frame numbers wrap around.
    bool IsCommitEndedBy(uint32_t frame) const { return int32_t(frame - GetCommitFrame()) >= 0; }

    // Sets the state and keeps the object locked while a thread works on it.
    class Work {
    public:
        Work() = default; // access was denied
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
    // Waits until the object can be accessed.
    Work Begin(ResourceState state, const char *verb);
    bool FinishCommit();
    void Refuse(const char *verb) const;

    std::atomic<uint64_t> word_ = 0;
    ResourceUsage usage_ = ResourceUsage::Default;
    uint32_t countedSize_ = 0; // size that was added to the memory statistics
    std::mutex mutex_;
    std::optional<Work> locked_;   // set between Lock and Unlock
    std::condition_variable done_; // notified when the committed frame is finished
    std::unique_ptr<KVMemoryImpl> memory_;
};

// Casts the resource to the interface for its type, such as TextureImpl. Returns null if it has another type.
template <class Impl>
Impl *As(KVResourceImpl &resource) {
    return resource.GetType() == Impl::kType ? static_cast<Impl *>(&resource) : nullptr;
}

} // namespace kivo::rm
