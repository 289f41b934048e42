#include "engine/world/sfx/LensFlareSfx.h"

#include "engine/world/sfx/LensFlareList.h"
#include "engine/world/sfx/data/ControlFxData.h"

namespace kivo::world {

void LensFlareSfx::AdvanceTime() {
    SfxBase::AdvanceTime();
    if (state_ != SfxState::Active || !GetScene()) return;
    const auto &record = GetRecord<LensFlareSfxData>();
    const double time = LifeFraction();
    const float strength = record.strengthFrame.Sample(time);
    const math3d::Color32 color = record.colorFrame.Sample(time);
    const auto channel = [&](uint8_t value) { return value / 255.f * strength; };
    LensFlareList::Instance().Add({.scene = GetScene(),
                                   .position = GetSpaceNode()->GetWorldPosition(),
                                   .bias = record.worldBias,
                                   .color = {channel(color.Red()), channel(color.Green()), channel(color.Blue()), 1}});
}

} // namespace kivo::world
