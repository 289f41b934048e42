#pragma once

#include "lanternplay/LanternPlay.h"

namespace kivo::ruvolive {

// Creates a player of the library in "ruvolive_bin" next to the client. The first call loads the library. Null if that
// fails: then the callback still belongs to the caller, and the next call tries again. Main thread only.
OSTREL_RUVO::LanternPlay *CreateLanternPlayFromFile(OSTREL_RUVO::LanternPlayCallback *callback);

} // namespace kivo::ruvolive
