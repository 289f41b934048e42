// Counts what happens to a thousand bodies of each kind that fall on each kind of ground, and to bodies that rooms,
// lifts and pavings should hold. Does not measure time.

#include "tests/support/Falls.h"
#include "tests/support/PhysicsScenes.h"

#include <benchmark/benchmark.h>

namespace {

using namespace kivo;
using tests::Falls;

// The number of drops that add up to a thousand bodies, as each drop has a square of kSide by
// kSide. A side of 10, for example, would need 10 drops.
constexpr int kThousand = 1000 / (Falls::kSide * Falls::kSide);

void Falling(benchmark::State &state) {
    // The margin belongs to the shared collision system and outlasts a benchmark, so each one sets
    // it before it creates bodies.
    collision::GetColSystem().SetDefaultMargin(0.04f);
    Falls::Count all;
    for ([[maybe_unused]] auto _ : state)
        for (unsigned seed = 0; seed < kThousand; ++seed) {
            const Falls::Count count = Falls::Drop(Falls::Kind(state.range(0)), Falls::Ground(state.range(1)),
                                                   Falls::Motion(state.range(2)), float(state.range(3)), seed);
            // Adds up all seeds. The counters are therefore totals over the whole run, not values
            // per drop.
            all.bodies += count.bodies, all.below += count.below, all.moving += count.moving, all.aside += count.aside;
        }
    state.counters["below"] = all.below;
    state.counters["moving"] = all.moving;
    state.counters["aside"] = all.aside;
}
// All combinations make 7 * 5 * 3 * 2 = 210 runs. One iteration is enough, because the counts
// matter and not the time.
BENCHMARK(Falling)
    ->ArgNames({"kind", "ground", "way", "frames"})
    ->ArgsProduct({{0, 1, 2, 3, 4, 5, 6}, {0, 1, 2, 3, 4}, {0, 1, 2}, {30, 60}})
    ->Iterations(1)
    ->Unit(benchmark::kSecond);

using tests::PhysicsScenes;

// Plays scenes with rising seeds until at least 1000 bodies have been seen. The last scene counts
// in full, so the sum may go beyond that. Each play must return at least one body, or the loop
// would not end.
void Hold(benchmark::State &state, auto play) {
    collision::GetColSystem().SetDefaultMargin(0.04f);
    PhysicsScenes::Count all;
    for ([[maybe_unused]] auto _ : state)
        for (unsigned seed = 0; all.bodies < 1000; ++seed) {
            const PhysicsScenes::Count count = play(seed);
            all.bodies += count.bodies, all.lost += count.lost, all.moving += count.moving;
        }
    state.counters["lost"] = all.lost;
    state.counters["moving"] = all.moving;
}

void Room(benchmark::State &state) {
    Hold(state, [&](unsigned seed) { return PhysicsScenes::ThrowInRoom(float(state.range(0)), seed); });
}
BENCHMARK(Room)->ArgName("frames")->Arg(30)->Arg(60)->Iterations(1)->Unit(benchmark::kSecond);

void Lift(benchmark::State &state) {
    Hold(state, [&](unsigned seed) { return PhysicsScenes::Lift(float(state.range(0)), float(state.range(1)), seed); });
}
// Runs each of the four speeds with both frame rates, eight runs in all.
BENCHMARK(Lift)
    ->ArgNames({"speed", "frames"})
    ->ArgsProduct({{-1, 1, 2, 3}, {30, 60}})
    ->Iterations(1)
    ->Unit(benchmark::kSecond);

// How far objects slide on a paved floor, as an average share of the distance on a floor in one piece.
void Paving(benchmark::State &state) {
    collision::GetColSystem().SetDefaultMargin(0.04f);
    constexpr unsigned kSliders = 40;
    float distance = 0, whole = 0;
    for ([[maybe_unused]] auto _ : state)
        for (unsigned seed = 0; seed < kSliders; ++seed) {
            distance +=
                PhysicsScenes::Slide(PhysicsScenes::Thing(state.range(0)), PhysicsScenes::Floor(state.range(1)), seed);
            // Repeats the slide with the same thing and seed on the floor in one piece, so that
            // the floor is the only difference.
            whole += PhysicsScenes::Slide(PhysicsScenes::Thing(state.range(0)), PhysicsScenes::Floor::Whole, seed);
        }
    // Divides the sums instead of averaging single shares, so long slides weigh more. Distances of
    // 36 on the paving and 40 on the whole floor give 0.9.
    state.counters["way"] = distance / whole;
}
BENCHMARK(Paving)
    ->ArgNames({"thing", "floor"})
    ->ArgsProduct({{1, 2, 3, 4}, {1, 2, 3}})
    ->Iterations(1)
    ->Unit(benchmark::kSecond);

} // namespace
