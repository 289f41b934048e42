#pragma once

#include "engine/world/anim/SkelPlayState.h"

// Keeps two animations in step while one fades into the other: their morph triggers of equal names are passed at equal
// times, so that a walk turns into a run without the feet tangling.

namespace kivo::world {

class Rig;

// Puts the new one at the phase of the old, and gives the old the pace of the new. False, and nothing changes, when
// they have no morph trigger in common or their keys have never been loaded.
bool BeginSync(const Rig &rig, SkelPlayState &current, SkelPlayState &previous);
// After each step of the new one, which stood at `from`.
void ContinueSync(const Rig &rig, SkelPlayState &current, float from, SkelPlayState &previous);

} // namespace kivo::world
