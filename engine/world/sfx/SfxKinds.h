#pragma once

#include "engine/world/sfx/SfxTypes.h"

// Maps each type of record to the class that plays it. Main thread only.

namespace kivo::world {

class SfxBase;

using SfxCreator = SfxBase *(*)();

template <class Effect>
SfxBase *NewSfx() {
    return new Effect;
}

// Registers the table in SfxKinds.cpp. Called when the world starts.
void RegisterSfxKinds();
// Sets the class for effects that are created from now on.
void SetSfxCreator(SfxType type, SfxCreator creator);
// Null for a kind without a class.
SfxBase *CreateSfxByType(SfxType type);

} // namespace kivo::world
