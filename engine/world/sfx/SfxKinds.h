#pragma once

#include "engine/world/sfx/SfxTypes.h"

// Which class plays which kind of record. Main thread only.

namespace kivo::world {

class SfxBase;

using SfxCreator = SfxBase *(*)();

template <class Effect>
SfxBase *NewSfx() {
    return new Effect;
}

// Enters the table of SfxKinds.cpp, when the world starts.
void RegisterSfxKinds();
// For the effects that are made from now on: a kind that has two classes chooses by it.
void SetSfxCreator(SfxType type, SfxCreator creator);
// Null for a kind without a class.
SfxBase *CreateSfxByType(SfxType type);

} // namespace kivo::world
