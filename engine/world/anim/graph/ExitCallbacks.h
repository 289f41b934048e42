#pragma once

namespace kivo::world {

// Calls the exit-time callbacks of animation nodes that are due, in their order. They wait until the world has been
// updated, so that no node is running while a script changes its tree or destroys its model.
void CallDueExitCallbacks();

} // namespace kivo::world
