#pragma once

#include "engine/loading/IEventRecorder.h"

// What scripts read from outside (clocks, random numbers, ids, keys, rates, tracked files) goes into the recording, and
// a replay gives them the same again. Hooks take the place of the functions, for good. Under the interpreter's lock.
namespace kivo::python {

// Once, before the game's scripts are imported.
void StartInputRecord(game::IEventRecorder &recorder);
void StartInputReplay(game::IEventRecorder &recorder);

// The readers alone, which need no interpreter.
void RegisterInputReaders(game::IEventRecorder &replayer);

} // namespace kivo::python
