#pragma once

#include "engine/world/sfx/SfxBase.h"

namespace kivo::world {

// A point that dazzles the camera. It draws nothing itself: while it plays it enters itself in the LensFlareList.
class LensFlareSfx final : public SfxBase {
public:
    LensFlareSfx() : SfxBase(SfxType::LensFlare) {}

private:
    void AdvanceTime() override;
};

} // namespace kivo::world
