#pragma once

#include "engine/world/anim/SkelPlayState.h"

// Synchronizes two animations while one blends into the other. Both pass their morph triggers of the same name at the
// same time. So the feet stay in step when a walk turns into a run.

namespace kivo::world {

class Rig;

// Moves the new animation to the phase of the old one, and adapts the speed of the old one to the new. Returns false
// and changes nothing if they have no morph trigger in common, or if their keys have never been loaded.
bool BeginSync(const Rig &rig, SkelPlayState &current, SkelPlayState &previous);
// Call after each step of the new animation. `from` is its time before the step.
void ContinueSync(const Rig &rig, SkelPlayState &current, float from, SkelPlayState &previous);

} // namespace kivo::world
