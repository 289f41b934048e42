#pragma once

#include "engine/common/SharedString.h"
#include "engine/common/memory/RefObject.h"
#include "engine/loading/ResType.h"

namespace kivo {

namespace game {
class IAsyncLoader;
}

// Scripts use the numbers.
enum class LoadState : int32_t { New = 0, Loading = 1, Loaded = 2, Failed = 3 };

// A resource that many use and that is loaded at most once: mesh, material, sound. The manager of its kind makes it,
// names it and finds it again for the next user; whoever uses it holds a reference.
class SharedObject : public RefObject {
public:
    // Loads the resource, or waits for the thread that does. False when it has failed, now or earlier. Whoever calls
    // holds a reference.
    bool EnsureLoaded();
    // The last release destroys the resource, unless its manager keeps it.
    virtual void Release();

    LoadState GetLoadState() const { return state_.load(std::memory_order_acquire); }
    bool IsSettled() const { return GetLoadState() >= LoadState::Loaded; }
    // 1 until the load has ended, then 0 or the negative code of the failure.
    int32_t GetLoadCode() const { return IsSettled() ? loadCode_ : 1; }
    uint32_t GetLoadedSize() const { return loadedSize_; } // bytes; 0 unless memory is profiled
    uint32_t GetLoadingThread() const { return loadingThread_.load(std::memory_order_relaxed); }

    ResType GetResType() const { return type_; }
    // Given by the manager, before anybody else sees the resource.
    const common::SharedString &GetName() const { return name_; }
    void SetName(const common::SharedString &name) { name_ = name; }
    uint32_t GetNameKey() const { return nameKey_; }
    void SetNameKey(uint32_t key) { nameKey_ = key; }

    // The loader that has tasks which point here without a reference, while there are any. Set by that loader.
    std::atomic<game::IAsyncLoader *> taskLoader = nullptr;

protected:
    explicit SharedObject(ResType type) : type_(type) {}
    ~SharedObject() override = default;

    // The way every resource ends, also one that its manager has kept: no task finds it any more.
    void Destroy();

    // Reads the file. Runs once, on the thread that asked first; a negative code is a failure.
    virtual int32_t Load() { return 0; }
    // After a successful load. Others may use the resource already.
    virtual void OnLoaded(uint32_t /*size*/) {}
    void OnRefCountChanged(int32_t before, int32_t after) override;

private:
    bool WaitForOtherThread();
    void Settle(int32_t code);

    std::atomic<LoadState> state_ = LoadState::New;
    std::atomic<uint32_t> loadingThread_ = 0;
    int32_t loadCode_ = 1; // written before the state that lets others read it
    uint32_t loadedSize_ = 0;
    uint32_t nameKey_ = 0;
    const ResType type_;
    common::SharedString name_;
};

} // namespace kivo
