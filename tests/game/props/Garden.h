#pragma once

#include "tests/game/props/Assets.h"
#include "tests/support/SceneFile.h"

namespace kivo::props {

// Adds everything that stands on the flat ground around the yard: grass, a pond that reflects the sky, and a lamp.
// `ground` is the height of that ground.
void AddGarden(Assets &assets, tests::SceneFile &scene, float ground);

} // namespace kivo::props
