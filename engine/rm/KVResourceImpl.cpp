#include "engine/rm/KVResourceImpl.h"

#include "engine/rm/IResourceFactory.h"
#include "engine/rm/KVMemoryImpl.h"
#include "engine/rm/ResourceLog.h"
#include "engine/rm/ResourceManager.h"
#include "engine/rm/ResourceMemory.h"
#include "engine/rm/UpdateCommand.h"

#include <utility>

namespace kivo::rm {

KVResourceImpl::KVResourceImpl() = default;
KVResourceImpl::~KVResourceImpl() = default;

void KVResourceImpl::SetMemory(std::unique_ptr<KVMemoryImpl> memory) { memory_ = std::move(memory); }

bool KVResourceImpl::Initialize(ResourceUsage usage, const ResourceDesc &desc) {
    if (GetState() != ResourceState::Unknown) {
        LogError("Only resource in UNKNOWN state can be initialized.");
        return false;
    }
    SetState(ResourceState::Initializing);
    if (!DoInitialize(usage, desc)) {
        SetState(ResourceState::Unknown);
        return false;
    }
    countedSize_ = GetSize();
    AddResourceMemory(GetType(), countedSize_);
    SetReady(usage);
    return true;
}

void KVResourceImpl::SetReady(ResourceUsage usage) {
    usage_ = usage;
    SetState(ResourceState::Ready);
}

void KVResourceImpl::Refuse(const char *verb) const {
    LogError("Cannot %s KVResourceImpl in state %d, type %d, usage %d", verb, int(GetState()), int(GetType()),
             int(usage_));
}

void KVResourceImpl::Commit() {
    ResourceManager &manager = ResourceManager::Instance();
    {
        std::lock_guard lock(mutex_);
        const ResourceState state = GetState();
        if (state != ResourceState::Ready && state != ResourceState::Committed) return Refuse("commit");
        word_.store(Word(ResourceState::Committed, manager.GetFrame()), std::memory_order_release);
        if (state == ResourceState::Committed) return;
        DoCommit();
    }
    manager.AddCommitted(*this);
}

bool KVResourceImpl::ApplyCommit(uint32_t frame) {
    // Check this without the lock. Another thread may hold the lock while it waits for the frame that is being
    // processed.
    if (!IsCommitEndedBy(frame)) return false;
    std::unique_lock lock(mutex_, std::defer_lock);
    // If writes are recorded, a thread may keep the lock for a long time and end frames meanwhile. So do not wait for
    // it: the next report will finish this commit as well.
    if (!IsWriteRecorded())
        lock.lock();
    else if (!lock.try_lock())
        return false;
    return IsCommitEndedBy(frame) && FinishCommit();
}

void KVResourceImpl::EndCommit() {
    std::lock_guard lock(mutex_);
    FinishCommit();
}

bool KVResourceImpl::FinishCommit() {
    DoApplyCommit();
    SetState(ResourceState::Ready);
    done_.notify_all();
    return true;
}

void KVResourceImpl::Release() {
    std::lock_guard lock(mutex_);
    if (GetState() != ResourceState::Ready) return;
    DoRelease();
    SubtractResourceMemory(GetType(), countedSize_);
    SetState(ResourceState::Released);
}

KVResourceImpl::Work::Work(KVResourceImpl &impl, ResourceState state, std::unique_lock<std::mutex> lock)
    : impl_(&impl), before_(impl.GetState()), lock_(std::move(lock)) {
    impl.SetState(state);
}

KVResourceImpl::Work KVResourceImpl::Begin(ResourceState work, const char *verb) {
    ResourceManager &manager = ResourceManager::Instance();
    const bool isOrdered = IsWriteRecorded();
    // If only the current frame has used this object, do not wait for the end of that frame, which may depend on the
    // caller. The driver keeps the order of all commands that it gets. But recorded commands have to reach the driver
    // first. Wait for them without the lock, because the render thread may need it.
    if (isOrdered ? work == ResourceState::ReadingBack : IsCommittedIn(manager.GetFrame()))
        if (IResourceFactory *factory = manager.GetFactory()) factory->FinishRecordedDraws();

    std::unique_lock lock(mutex_);
    done_.wait(
        lock, [&] { return isOrdered || GetState() != ResourceState::Committed || IsCommittedIn(manager.GetFrame()); });
    if (GetState() == ResourceState::Ready || GetState() == ResourceState::Committed)
        return Work(*this, work, std::move(lock));
    Refuse(verb);
    return {};
}

void *KVResourceImpl::Lock(LockRange range, bool discard) {
    Work work = Begin(ResourceState::Updating, "Lock");
    if (!work) return nullptr;
    void *data = memory_ ? memory_->Dolock(range) : DoLockWrite(range, discard);
    if (data) locked_.emplace(std::move(work));
    return data;
}

std::shared_ptr<IUpdateCommand> KVResourceImpl::Unlock() {
    if (GetState() != ResourceState::Updating) {
        LogError("Unlock resource not in UPDATING state");
        return {};
    }
    const std::optional<Work> work = std::exchange(locked_, std::nullopt);
    if (memory_) return memory_->Unlock();
    DoUnlock();
    return {};
}

std::shared_ptr<IUpdateCommand> KVResourceImpl::Merge(const std::shared_ptr<IUpdateCommand> &command) {
    const Work work = Begin(ResourceState::Updating, "update");
    return work ? memory_->Merge(command) : nullptr;
}

void KVResourceImpl::Update(IUpdateCommand &command, bool discard) {
    if (const Work work = Begin(ResourceState::Updating, "update")) command.Execute(*this, discard);
}

void KVResourceImpl::Readback(IReadback &reader) {
    if (const Work work = Begin(ResourceState::ReadingBack, "readback")) reader.Read(*this);
}

} // namespace kivo::rm
