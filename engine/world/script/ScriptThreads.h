#pragma once

namespace kivo::world {

// True if the game ends while threads of its scripts are still running. They may have references to anything, so
// remaining objects are not leaks.
bool AreScriptThreadsLeft();

} // namespace kivo::world
