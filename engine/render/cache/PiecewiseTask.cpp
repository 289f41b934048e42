/*
 * Works through a list of pieces by submitting one task to the loader again and again. Add submits
 * an idle task itself, whereas after SetPieces the caller must call StartLoad. Execute runs the
 * piece at done_, then either submits the task again or clears the list.
 */
#include "engine/render/cache/PiecewiseTask.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/loading/IAsyncLoader.h"

#include <utility>

namespace kivo::render {

PiecewiseTask::PiecewiseTask(const char *name, common::AsyncPriority order) : name_(name) { priority = order; }

void PiecewiseTask::Add(Piece piece) {
    std::unique_lock lock(lock_);
    pieces_.push_back(std::move(piece));
    // Only the Add that finds the task idle submits it. Otherwise Execute reaches the new piece in
    // a later run.
    if (std::exchange(isRunning_, true)) return;
    cancelled = false;
    lock.unlock();
    StartLoad();
}

bool PiecewiseTask::SetPieces(std::vector<Piece> pieces) {
    std::lock_guard lock(lock_);
    if (isRunning_) return false;
    pieces_ = std::move(pieces);
    cancelled = false;
    return isRunning_ = true;
}

PiecewiseTask::Count PiecewiseTask::CountPieces() const {
    std::lock_guard lock(lock_);
    return {done_, pieces_.size()};
}

int32_t PiecewiseTask::GetProgress() {
    std::lock_guard lock(lock_);
    return isRunning_;
}

void PiecewiseTask::StartLoad() { common::g_interfaces.asyncLoader->Submit(this); }

void PiecewiseTask::Execute() {
    std::unique_lock lock(lock_);
    // SetPieces accepts an empty list; the run then only resets the state.
    if (done_ < pieces_.size()) {
        // Moved out before unlocking, because an Add during the piece may reallocate the vector.
        const Piece piece = std::move(pieces_[done_]);
        lock.unlock();
        piece();
        lock.lock();
        // The size is compared after the piece has run, so a piece may add others: with 1 of 1
        // done, an Add makes it 1 of 2 and the task goes on.
        ++done_;
    }
    if (done_ >= pieces_.size() || cancelled) return Clear();
    lock.unlock();
    StartLoad();
}

void PiecewiseTask::Stop() {
    cancelled = true;
    // If Execute has not seen the flag in time, it has submitted the task again. So repeat until the loader has none.
    game::IAsyncLoader *loader = common::g_interfaces.asyncLoader;
    while (loader && loader->RemoveTask(this)) continue;
    std::vector<Piece> left; // destroyed after the lock is released
    std::lock_guard lock(lock_);
    left.swap(pieces_);
    Clear();
}

void PiecewiseTask::Clear() {
    pieces_.clear();
    done_ = 0;
    isRunning_ = false;
}

} // namespace kivo::render
