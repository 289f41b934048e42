/*
 * Clones a material at its first request and refreshes the clone when the source reports a change.
 * MarkForClear only moves a copy to a list, and PurgeMarked releases it later on the main thread.
 * The lock covers just the containers.
 */
#include "engine/render/extended/MaterialCopyCache.h"

#include "engine/common/log/LogPrint.h"
#include "engine/render/material/MaterialMgr.h"

#include <utility>

namespace kivo::render {

namespace {

constexpr int kFactLevel = 30; // log level

void Refresh(Material &copy, const Material &source) {
    // The full copy is made only if the techniques differ; the steps below run at each refresh.
    if (copy.GetTechnique() != source.GetTechnique()) copy.CopyAll(source);
    copy.CopyFrom(source, true);
    copy.SetTransparentMode(source.GetTransparentMode());
    copy.SetOpacity(source.GetOpacity());
    copy.SetDepthState(source.GetDepthState());
}

} // namespace

MaterialCopyCache &MaterialCopyCache::Instance() {
    static MaterialCopyCache &cache = *new MaterialCopyCache;
    return cache;
}

IMaterial *MaterialCopyCache::GetCopy(IMaterial *source) {
    if (!source) return nullptr;
    std::unique_lock lock(lock_);
    // References to elements of an unordered_map survive insertions and the removal of other
    // entries, so this one can be used after unlocking.
    Copy &copy = copies_[source]; // the caller keeps the source alive, so this entry stays
    lock.unlock();
    const bool isChanged = source->TakeChanged();
    if (copy && !isChanged) return copy.get();
    if (copy)
        ++updates_;
    else
        copy = MaterialMgr::Instance().CloneMaterial(*source);
    Refresh(*copy, static_cast<Material &>(*source));
    return copy.get();
}

void MaterialCopyCache::MarkForClear(const IMaterial &source) {
    const std::lock_guard lock(lock_);
    if (auto entry = copies_.extract(&source)) marked_.push_back(std::move(entry.mapped()));
}

void MaterialCopyCache::PurgeMarked() {
    std::unique_lock lock(lock_);
    const std::vector<Copy> leaving = std::exchange(marked_, {});
    // Counts the leaving copies too: 10 kept and 3 leaving are logged as 13.
    const size_t total = copies_.size() + leaving.size();
    lock.unlock();
    // updates_ is not reset here, so it adds up until a purge that releases something.
    if (leaving.empty()) return;
    common::LogPrint(kFactLevel, "Total Material %d, Clear Material %d, Update Material %d", int(total),
                     int(leaving.size()), std::exchange(updates_, 0));
}

void MaterialCopyCache::Clear() {
    std::unique_lock lock(lock_);
    // Taken out under the lock but destroyed after unlocking, because a std::mutex must not be
    // locked again by its own thread.
    auto copies = std::exchange(copies_, {});
    lock.unlock();
    copies.clear();
    lock.lock();
    const std::vector<Copy> marked = std::exchange(marked_, {});
    lock.unlock();
    updates_ = 0;
}

} // namespace kivo::render
