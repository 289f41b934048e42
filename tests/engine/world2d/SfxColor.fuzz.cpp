/*
 * Plays color animations from fuzzed input; the seed has one color with a component of 300 and one
 * key without a time.
 */
#include "engine/world2d/anim/SfxColor.h"
#include "tests/engine/world2d/FuzzStage.h"

using namespace kivo::world2d;

std::vector<std::string> FuzzSeeds() {
    return InBothForms(
        kivo::tests::MakeAnimation("Color", {{"CycleType", "turn_back"}, {"AttachType", "alpha|"}},
                                   {{{"Color", "255,0,9,300"}}, {{"Time", 100.f}, {"Color", "0,1,2,3"}}}));
}

void FuzzOne(std::span<const uint8_t> input) { PlayAnimation<SfxColor>(input); }
