#pragma once

#include "lanternplay/LanternPlay.h"

namespace kivo::ruvolive {

// A player of the library in "ruvolive_bin" beside this program, which the first call loads. Null when that fails: the
// caller keeps the callback, and the next call tries again. Main thread only.
OSTREL_RUVO::LanternPlay *CreateLanternPlayFromFile(OSTREL_RUVO::LanternPlayCallback *callback);

} // namespace kivo::ruvolive
