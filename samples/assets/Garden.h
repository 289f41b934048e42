#pragma once

#include "samples/assets/Assets.h"
#include "tests/support/SceneFile.h"

namespace kivo::samples {

// What stands on the flat ground round the yard, at that height: grass, a pond that mirrors the sky, and a lamp.
void AddGarden(Assets &assets, tests::SceneFile &scene, float ground);

} // namespace kivo::samples
