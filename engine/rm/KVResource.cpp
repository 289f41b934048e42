/*
 * Spreads writes over the shadows of a resource and keeps track of which shadow lacks which write.
 * Write numbers each recorded command with serial_, queues it in pending_ and brings the current
 * shadow up to date; a command leaves the queue once no shadow lacks it. Lock parks the held mutex
 * in lock_, and Unlock takes it back and passes any resulting command to Write.
 */
#include "engine/rm/KVResource.h"

#include "engine/rm/BufferImpl.h"
#include "engine/rm/KVMemoryImpl.h"
#include "engine/rm/RenderSurfaceImpl.h"
#include "engine/rm/ResourceLog.h"
#include "engine/rm/ResourceManager.h"
#include "engine/rm/TextureImpl.h"
#include "engine/rm/UpdateCommand.h"

#include <cassert>

namespace kivo::rm {

ResourceShadow::ResourceShadow(KVResourceImpl &systemProvided) : impl_(&systemProvided), isOwner_(false) {
    if (!impl_->IsSystemProvided()) LogError("Only system provided ResourceImpl can create ResourceShadow directly!");
}

ResourceShadow::~ResourceShadow() {
    if (!isOwner_) return;
    std::unique_ptr<KVResourceImpl> impl(impl_);
    // Release only acts in state Ready. An object that a frame still uses stays as it is and goes
    // to the manager instead of being deleted here.
    impl->Release();
    if (impl->GetState() != ResourceState::Released) ResourceManager::Instance().DeferDelete(std::move(impl));
}

KVResource::KVResource(std::vector<ResourceShadow> shadows, uint32_t historyLimit, std::unique_ptr<KVMemoryImpl> memory,
                       std::vector<std::shared_ptr<KVResource>> dependencies)
    : dependencies_(std::move(dependencies)), memory_(std::move(memory)), shadows_(std::move(shadows)),
      historyLimit_(historyLimit) {}
// Members die in reverse order of declaration: pending commands, then shadows, then the memory
// that commands may point into, and last the resources that this one views.
KVResource::~KVResource() = default;

VertexBufferImpl *KVResource::GetVertexBufferImpl() const { return As<VertexBufferImpl>(GetImpl()); }
IndexBufferImpl *KVResource::GetIndexBufferImpl() const { return As<IndexBufferImpl>(GetImpl()); }
TextureImpl *KVResource::GetTextureImpl() const { return As<TextureImpl>(GetImpl()); }
RenderSurfaceImpl *KVResource::GetRenderSurfaceImpl() const { return As<RenderSurfaceImpl>(GetImpl()); }

std::unique_lock<std::mutex> KVResource::Own() {
    // A second lock by the same thread would be undefined for std::mutex. Relaxed order is enough,
    // because a thread always sees its own last store.
    assert(lockedBy_.load(std::memory_order_relaxed) != std::this_thread::get_id() &&
           "a resource is used between its Lock and Unlock");
    return std::unique_lock(mutex_);
}

KVResourceImpl &KVResource::Commit() {
    KVResourceImpl &impl = GetImpl();
    if (!impl.IsCommittedIn(ResourceManager::Instance().GetFrame())) return CommitSlowPath();
    // A dependency may have moved to another shadow since this copy was committed, so it is
    // checked even on the fast path.
    for (const auto &dependency : dependencies_) dependency->Commit();
    return impl;
}

KVResourceImpl &KVResource::CommitSlowPath() {
    auto lock = Own();
    // Read again under the lock, because a writer may have changed current_ since the check in
    // Commit.
    KVResourceImpl &impl = GetImpl();
    impl.Commit();
    for (const auto &dependency : dependencies_) dependency->Commit();
    return impl;
}

void KVResource::Update(const std::shared_ptr<IUpdateCommand> &command, WriteOptions options) {
    if (!dependencies_.empty()) return LogError("Can't update resource depending on other resource(s)!");
    auto lock = Own();
    GoToNextShadow();
    Write(command, options);
}

void KVResource::Write(const std::shared_ptr<IUpdateCommand> &command, WriteOptions options) {
    ResourceShadow &shadow = shadows_[current_];
    if (!options.history || shadows_.size() == 1) return shadow.GetImpl().Update(*command, options.discard);
    pending_.push_back({command, options.discard});
    ++serial_;
    ApplyPendingUpdates(shadow);
    DropAppliedUpdates();
    // With two shadows and a limit of 0, the one write that the other shadow lacks already exceeds
    // the limit. Updating the others may wait for frames that still use them.
    if (pending_.size() <= historyLimit_) return;
    for (ResourceShadow &other : shadows_) ApplyPendingUpdates(other);
    pending_.clear();
}

void KVResource::ApplyPendingUpdates(ResourceShadow &shadow) {
    // The queue ends with write serial_. With serial_ 7, a shadow at 5 and 3 queued writes, the
    // loop starts at 3 - 2 = 1 and applies writes 6 and 7. The queue must hold at least as many
    // writes as the shadow lacks, or the index wraps.
    for (size_t i = pending_.size() - (serial_ - shadow.serial); i < pending_.size(); ++i)
        shadow.GetImpl().Update(*pending_[i].command, pending_[i].discard);
    shadow.serial = serial_;
}

void KVResource::DropAppliedUpdates() {
    uint32_t lacking = 0;
    // The shadow furthest behind decides: with serial_ 7 and shadows at 7 and 5, the last two
    // writes stay.
    for (const ResourceShadow &shadow : shadows_) lacking = std::max(lacking, serial_ - shadow.serial);
    while (pending_.size() > lacking) pending_.pop_front();
}

void KVResource::LeaveCommittedShadow() {
    if (GetState() == ResourceState::Committed) GoToNextShadow();
}

void *KVResource::Lock(LockRange range, WriteOptions options) {
    auto lock = Own();
    // If there are several shadows, the write goes to the next one, and there is no need to discard anything.
    if (shadows_.size() > 1) options.discard = false;
    KVResourceImpl *impl = nullptr;
    if (!memory_ || !options.history) {
        LeaveCommittedShadow();
        impl = &GetImpl();
    }
    void *data = impl ? impl->Lock(range, options.discard) : memory_->Dolock(range);
    // The local lock frees the mutex here, and lockedBy_ stays unset, so a stray Unlock returns at
    // once.
    if (!data) return nullptr;
    lockedBy_.store(std::this_thread::get_id(), std::memory_order_relaxed);
    lock_.emplace(OpenLock{std::move(lock), impl, options});
    return data;
}

void KVResource::Unlock() {
    if (lockedBy_.load(std::memory_order_relaxed) != std::this_thread::get_id()) return;
    // The mutex moves into a local, so it stays held until the write below is done. lockedBy_ is
    // cleared under it, before another thread can store its own id.
    auto [owner, impl, options] = std::move(*lock_);
    lock_.reset();
    lockedBy_.store({}, std::memory_order_relaxed);

    std::shared_ptr<IUpdateCommand> command;
    if (impl) {
        command = impl->Unlock();
    } else {
        LeaveCommittedShadow();
        command = memory_->Unlock();
        // If the device copy has its own memory, the bytes are merged there first, and the command
        // from that copy goes to the current shadow only.
        if (GetImpl().GetMemory()) {
            command = GetImpl().Merge(command);
            options.history = false;
        }
    }
    if (command) Write(command, options);
}

void KVResource::Readback(IReadback &reader) {
    auto lock = Own();
    // The current shadow may still lack recorded writes, and reading it without them would return
    // old data.
    ApplyPendingUpdates(shadows_[current_]);
    DropAppliedUpdates();
    GetImpl().Readback(reader);
}

} // namespace kivo::rm
