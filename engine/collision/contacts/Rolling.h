#pragma once

class btDispatcher;

namespace kivo::collision {

// Balls, barrels and capsules come to rest on the ground, as on grass; on slopes above one in twenty they roll on. To
// be called when a substep's impulses are known, and before it moves the bodies. Hot.
void SlowRolling(btDispatcher &dispatcher);

} // namespace kivo::collision
