/*
 * Asks the host's optional hook; without one, the answer is false.
 */
#include "engine/world/script/ScriptThreads.h"

#include "engine/script/Host.h"

namespace kivo::world {

bool AreScriptThreadsLeft() { return python::g_hostHooks.hasThreads && python::g_hostHooks.hasThreads(); }

} // namespace kivo::world
