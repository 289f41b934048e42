#pragma once

#include "tests/game/props/Assets.h"
#include "tests/support/SceneFile.h"

namespace kivo::props {

// What stands on the flat ground round the yard, at that height: grass, a pond that mirrors the sky, and a lamp.
void AddGarden(Assets &assets, tests::SceneFile &scene, float ground);

} // namespace kivo::props
