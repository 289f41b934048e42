#pragma once

namespace kivo::world {

// The exit-time callbacks of animation nodes that have come due, in their order. They wait until the world has been
// updated, so that no node runs while a script changes its tree or destroys its model.
void CallDueExitCallbacks();

} // namespace kivo::world
