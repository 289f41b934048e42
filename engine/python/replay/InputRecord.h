#pragma once

#include "engine/loading/IEventRecorder.h"

// Records what scripts read from outside (clocks, random numbers, ids, keys, rates, tracked files), so that a replay
// can return the same values. Hooks permanently replace the functions that read it. Call under the interpreter's lock.
namespace kivo::python {

// Call one of them once, before the game's scripts are imported.
void StartInputRecord(game::IEventRecorder &recorder);
void StartInputReplay(game::IEventRecorder &recorder);

// Only registers the functions that read the records. Does not need the interpreter.
void RegisterInputReaders(game::IEventRecorder &replayer);

} // namespace kivo::python
