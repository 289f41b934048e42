#pragma once

namespace kivo::world {

// Whether the game ends while threads of its scripts are left. They may hold anything, so what is left then is no leak.
bool AreScriptThreadsLeft();

} // namespace kivo::world
