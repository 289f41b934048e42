#pragma once

#include <map>
#include <string>

namespace kivo::props {

// The files of a resource folder that are made, not kept: their bytes by their paths, with '/'.
using Assets = std::map<std::string, std::string>;

// One for each subject, in a file of its own, written with the builders of tests/support/.
void AddCampfire(Assets &assets);
void AddCart(Assets &assets);
void AddDazzle(Assets &assets);
void AddFlight(Assets &assets);
void AddLand(Assets &assets);
void AddMagic(Assets &assets);
void AddMenu(Assets &assets);
void AddPanel(Assets &assets);
void AddMeadow(Assets &assets);
void AddRobot(Assets &assets);
void AddSounds(Assets &assets);
void AddYard(Assets &assets);

} // namespace kivo::props
