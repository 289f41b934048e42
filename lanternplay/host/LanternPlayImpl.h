#pragma once

#include "lanternplay/LanternPlay.h"

#include <string>

namespace kivo::lanternplay {

// Creates a player whose programs are in `folder`. Objects that its threads use are never destroyed, because these
// threads may still run while the process exits.
OSTREL_RUVO::LanternPlay *CreatePlayer(OSTREL_RUVO::LanternPlayCallback *callback, std::string folder);

} // namespace kivo::lanternplay
