/*
 * Loads a sprite from fuzzed input, puts it on a canvas and plays it, starting from a looping
 * three-frame seed.
 */
#include "engine/world2d/objects/Sprite2D.h"
#include "tests/engine/world2d/FuzzStage.h"

using namespace kivo::world2d;

std::vector<std::string> FuzzSeeds() {
    return InBothForms(kivo::tests::MakeSprite("dots.txg", {"r", "g", "b"}, 50, true));
}

void FuzzOne(std::span<const uint8_t> input) {
    PlayInput(input, [](World2DRig &rig, const char *file) { rig.Add(rig.world.CreateSprite(file, nullptr)).Play(); });
}
