/*
 * Plays track animations from fuzzed input. No key of the seed sets all channels, so values are
 * missing beside keys that have them, and one scale has a negative and a zero component.
 */
#include "engine/world2d/anim/Track2D.h"
#include "tests/engine/world2d/FuzzStage.h"

using namespace kivo::world2d;

std::vector<std::string> FuzzSeeds() {
    return InBothForms(kivo::tests::MakeAnimation(
        "Track", {{"CycleType", "loop"}, {"AccumType", "position|scale"}},
        {{{"Scale", std::vector{0.f, 1.f, 1.f}}, {"Shear", 1.f}},
         {{"Time", 50.f}, {"Position", std::vector{1.f, 2.f, 3.f}}, {"Rotation", std::vector{0.f, 0.f, 0.6f, 0.8f}}},
         {{"Time", 120.f}, {"Scale", std::vector{2.f, -1.f, 0.f}}}}));
}

void FuzzOne(std::span<const uint8_t> input) { PlayAnimation<Track2D>(input); }
