#pragma once

#include <map>
#include <string>

namespace kivo::samples {

// The files of the sample's resource folder that are made, not kept: their bytes by their paths, with '/'.
using Assets = std::map<std::string, std::string>;

// One for each subject, in a file of its own, written with the builders of tests/support/.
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
