/*
 * Times two pieces of work in the same loop and reports the first's CPU time per iteration in
 * microseconds and its ratio to the second's, so that 0.5 means half the cost.
 */
#pragma once

#include <benchmark/benchmark.h>

#include <ctime>
#include <utility>

namespace kivo::bench {

inline double GetCpuSeconds() {
    // This clock runs for the calling thread alone, so sleeping and work on other threads cost
    // nothing here.
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

// Runs both in turns, so that a busy machine slows them down equally.
void Compare(benchmark::State &state, auto ours, auto peer) {
    double ownTime = 0, peerTime = 0;
    const auto measure = [](auto &work) {
        const double start = GetCpuSeconds();
        work();
        return GetCpuSeconds() - start;
    };
    for (bool isFirst = true; [[maybe_unused]] auto _ : state) {
        if (isFirst) ownTime += measure(ours);
        peerTime += measure(peer);
        // The exchange yields the old flag, so the order goes ours-peer, peer-ours, ours-peer, and
        // ours still runs once per iteration.
        if (!std::exchange(isFirst, !isFirst)) ownTime += measure(ours);
    }
    state.counters["ours_us"] = 1e6 * ownTime / double(state.iterations());
    state.counters["ratio"] = ownTime / peerTime;
}

} // namespace kivo::bench
