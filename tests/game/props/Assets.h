#pragma once

#include "tests/support/Assets.h"

namespace kivo::props {

using tests::Add;
using tests::Assets;

// One for each subject, in a file of its own, written with the builders of tests/support/.
void AddCart(Assets &assets);
void AddDazzle(Assets &assets);
void AddFlight(Assets &assets);
void AddLand(Assets &assets);
void AddMagic(Assets &assets);
void AddMeadow(Assets &assets);
void AddMenu(Assets &assets);
void AddMonitor(Assets &assets);
void AddPanel(Assets &assets);
void AddRobot(Assets &assets);
void AddSounds(Assets &assets);
void AddWilds(Assets &assets);
void AddYard(Assets &assets);

} // namespace kivo::props
