#pragma once

#include "lanternplay/LanternPlay.h"

#include <string>

namespace kivo::lanternplay {

// A player whose programs lie in that folder. What its threads touch is never destroyed: they run during exit, too.
OSTREL_RUVO::LanternPlay *CreatePlayer(OSTREL_RUVO::LanternPlayCallback *callback, std::string folder);

} // namespace kivo::lanternplay
