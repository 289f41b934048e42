#pragma once

#include "tests/support/Assets.h"

namespace kivo::samples {

using tests::Add;
using tests::Assets;

// Each function adds the files of one subject. Each is in a source file of its own and uses the builders of
// tests/support/.
void AddCamp(Assets &assets);
void AddFire(Assets &assets);
void AddHero(Assets &assets);
void AddLand(Assets &assets);
void AddMenu(Assets &assets);
void AddSky(Assets &assets);
void AddSounds(Assets &assets);
void AddTrees(Assets &assets);
void AddValley(Assets &assets);

} // namespace kivo::samples
