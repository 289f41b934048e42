#pragma once

#include "engine/world/sfx/SfxBase.h"

namespace kivo::world {

// A lens flare at the effect's node. Draws nothing itself: it adds itself to LensFlareList in every frame.
class LensFlareSfx final : public SfxBase {
public:
    LensFlareSfx() : SfxBase(SfxType::LensFlare) {}

private:
    void AdvanceTime() override;
};

} // namespace kivo::world
