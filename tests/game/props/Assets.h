#pragma once

#include "tests/support/Assets.h"

namespace kivo::props {

using tests::Add;
using tests::Assets;

// One function for each group of props, defined in its own file. They use the builders in tests/support/.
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
