#pragma once

#include "engine/common/SharedString.h"
#include "engine/common/memory/RefObject.h"
#include "engine/loading/ResType.h"

namespace kivo {

namespace game {
class IAsyncLoader;
}

// Scripts use these values.
enum class LoadState : int32_t { New = 0, Loading = 1, Loaded = 2, Failed = 3 };

// A resource that can have many users and is loaded only once: a mesh, a material, or a sound. The manager of its type
// creates and names it, and returns the same object to later users. Each user owns a reference.
class SharedObject : public RefObject {
public:
    // Loads the resource, or waits for the thread that is loading it. Returns false if it has failed, now or earlier.
    // The caller must own a reference.
    bool EnsureLoaded();
    // Releasing the last reference deletes the resource, unless its manager keeps it.
    virtual void Release();

    LoadState GetLoadState() const { return state_.load(std::memory_order_acquire); }
    bool IsSettled() const { return GetLoadState() >= LoadState::Loaded; }
    // 1 until loading has ended. Then 0, or a negative error code.
    int32_t GetLoadCode() const { return IsSettled() ? loadCode_ : 1; }
    uint32_t GetLoadedSize() const { return loadedSize_; } // bytes; 0 unless memory is profiled
    uint32_t GetLoadingThread() const { return loadingThread_.load(std::memory_order_relaxed); }

    ResType GetResType() const { return type_; }
    // Set by the manager, before other threads can access the resource.
    const common::SharedString &GetName() const { return name_; }
    void SetName(const common::SharedString &name) { name_ = name; }
    uint32_t GetNameKey() const { return nameKey_; }
    void SetNameKey(uint32_t key) { nameKey_ = key; }

    // The loader whose tasks point to this resource without owning a reference. Null if there are no such tasks. Set by
    // that loader.
    std::atomic<game::IAsyncLoader *> taskLoader = nullptr;

protected:
    explicit SharedObject(ResType type) : type_(type) {}
    ~SharedObject() override = default;

    // Deletes the resource. Managers must use this, too, because it first removes the tasks that point to the resource.
    void Destroy();

    // Reads the file. Called once, on the first thread that needs the resource. Returns a negative code if it fails.
    virtual int32_t Load() { return 0; }
    // Called after loading has succeeded. Other threads may already use the resource.
    virtual void OnLoaded(uint32_t /*size*/) {}
    void OnRefCountChanged(int32_t before, int32_t after) override;

private:
    bool WaitForOtherThread();
    void Settle(int32_t code);

    std::atomic<LoadState> state_ = LoadState::New;
    std::atomic<uint32_t> loadingThread_ = 0;
    int32_t loadCode_ = 1; // written before state_ lets other threads read it
    uint32_t loadedSize_ = 0;
    uint32_t nameKey_ = 0;
    const ResType type_;
    common::SharedString name_;
};

} // namespace kivo
