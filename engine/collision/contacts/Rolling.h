#pragma once

class btDispatcher;

namespace kivo::collision {

// Slows down balls, barrels, and capsules, so that they come to rest on the ground, as on grass. On slopes steeper than
// 1 in 20 they keep rolling. Call when the impulses of a substep are known, and before the bodies are moved. Hot path.
void SlowRolling(btDispatcher &dispatcher);

} // namespace kivo::collision
