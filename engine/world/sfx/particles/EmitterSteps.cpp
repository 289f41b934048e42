/*
 * Gathers the playing particle emitters in draw order and, once their estimated work is large
 * enough, steps them ahead of drawing on several threads. Add records a turn for each emitter; Run
 * shares the turns out or leaves them alone, then empties the list for the next round. The pool
 * must have been started before a Run that reaches the threshold.
 */
#include "engine/world/sfx/particles/EmitterSteps.h"

#include "engine/framework/SystemInfo.h"
#include "engine/framework/ThreadPool.h"
#include "engine/world/sfx/particles/ParticlePoly.h"

#include <algorithm>

namespace kivo::world {

namespace {

// In particles to be moved. Waking the threads takes about as long as moving half as many.
constexpr uint64_t kWorthSharing = 200'000;
constexpr uint32_t kMaxHelpers = 3; // the loader, the sound and the driver need cores, too

std::unique_ptr<framework::ThreadPool> g_threadPool;

} // namespace

void EmitterSteps::StartThreadPool() {
    g_threadPool =
        std::make_unique<framework::ThreadPool>(std::min(sys::CpuInfo::Instance().processorCount - 1, kMaxHelpers));
}

void EmitterSteps::StopThreadPool() { g_threadPool.reset(); }

void EmitterSteps::Add(ISfxBase &effect) {
    if (effect.GetSfxType() != SfxType::ParticlePoly || !SfxBase::Of(&effect)->IsPlaying()) return;
    auto &emitter = static_cast<ParticlePoly &>(effect);
    work_ += emitter.EstimateWork();
    turns_.push_back({&emitter.GetGroup(), uint32_t(turns_.size()), &emitter});
}

void EmitterSteps::Run() {
    if (work_ >= kWorthSharing) Share();
    turns_.clear();
    work_ = 0;
}

void EmitterSteps::Share() {
    // Sorts by group, then by index, so that the turns of a group lie side by side and still in
    // draw order.
    std::ranges::sort(turns_);
    firstTurns_.clear();
    for (auto first = turns_.begin(), end = first; first != turns_.end(); first = end) {
        end = std::find_if(first, turns_.end(), [&](const Turn &turn) { return turn.group != first->group; });
        // One emitter that is bound to a thread holds back its whole group: stepping the others
        // early would take random numbers out of turn.
        if (std::all_of(first, end, [](const Turn &turn) { return turn.emitter->CanStepOnAnyThread(); }))
            firstTurns_.push_back(uint32_t(first - turns_.begin()));
    }
    g_threadPool->ParallelFor(firstTurns_.size(), [&](size_t index) {
        const SfxGroup *group = turns_[firstTurns_[index]].group;
        for (size_t i = firstTurns_[index]; i < turns_.size() && turns_[i].group == group; ++i)
            turns_[i].emitter->Step();
    });
}

} // namespace kivo::world
