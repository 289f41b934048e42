// What becomes of a thousand bodies of each kind that fall on each kind of ground. Not of time: it counts.

#include "tests/support/Falls.h"

#include <benchmark/benchmark.h>

namespace {

using namespace kivo;
using tests::Falls;

constexpr int kThousand = 1000 / (Falls::kSide * Falls::kSide);

void Falling(benchmark::State &state) {
    collision::GetColSystem().SetDefaultMargin(0.04f);
    Falls::Count all;
    for ([[maybe_unused]] auto _ : state)
        for (unsigned seed = 0; seed < kThousand; ++seed) {
            const Falls::Count count = Falls::Drop(Falls::Kind(state.range(0)), Falls::Ground(state.range(1)),
                                                   Falls::Way(state.range(2)), float(state.range(3)), seed);
            all.bodies += count.bodies, all.below += count.below, all.moving += count.moving, all.aside += count.aside;
        }
    state.counters["below"] = all.below;
    state.counters["moving"] = all.moving;
    state.counters["aside"] = all.aside;
}
BENCHMARK(Falling)
    ->ArgNames({"kind", "ground", "way", "frames"})
    ->ArgsProduct({{0, 1, 2, 3, 4, 5, 6}, {0, 1, 2, 3, 4}, {0, 1, 2}, {30, 60}})
    ->Iterations(1)
    ->Unit(benchmark::kSecond);

} // namespace
